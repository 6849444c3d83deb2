// The toolkit's own parts ask for it.
import 'reflect-metadata';

export * from '@peculiar/x509';
