// no source yet
