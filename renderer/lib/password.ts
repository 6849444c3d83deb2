/** `length` characters of the alphabet (256 at most), each drawn uniformly from a secure source. */
export function generatePassword(length: number, alphabet: string): string {
  // Bytes beyond the last whole multiple would favour the first characters.
  const limit = 256 - (256 % alphabet.length);
  let password = '';
  while (password.length < length)
    for (const byte of crypto.getRandomValues(new Uint8Array(length - password.length)))
      if (byte < limit) password += alphabet[byte % alphabet.length];
  return password;
}
