// The last initialiser of the library.
