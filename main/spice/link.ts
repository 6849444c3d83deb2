/*
 * Builds and parses the messages that open a channel, and encrypts the password for it. Each
 * message is a 16-byte header, which gives the size of the body, followed by that body. The
 * reply's body carries the public key that encryptTicket takes, along with the server's
 * capabilities.
 */
import { constants, createPublicKey, publicEncrypt, type KeyObject } from 'node:crypto';
import { Reader } from './reader';
import { pack, u32, u8 } from './writer';

export const CHANNEL_TYPE = { MAIN: 1, DISPLAY: 2, INPUTS: 3, CURSOR: 4 } as const;
export type ChannelType = (typeof CHANNEL_TYPE)[keyof typeof CHANNEL_TYPE];

/**
 * Bits of the single common capability word, to be combined with OR.
 */
export const COMMON_CAPABILITY = { PROTOCOL_AUTH_SELECTION: 1, AUTH_SPICE: 2, MINI_HEADER: 8 } as const;
export const AUTH_MECHANISM_SPICE = 1;

/** "REDQ" */
const LINK_MAGIC = 0x51444552;
const VERSION = { MAJOR: 2, MINOR: 2 } as const;

/**
 * Four u32 fields: magic, major version, minor version and body size.
 */
export const LINK_HEADER_SIZE = 16;
const PUBLIC_KEY_SIZE = 162;
/** What precedes the capability words in the body of each side's message. */
const LINK_MESS_FIXED_SIZE = 18;
/**
 * Error, key, two counts and an offset: 4 + 162 + 4 + 4 + 4.
 */
const LINK_REPLY_FIXED_SIZE = 178;

/** The first message of every channel. */
export function buildLinkMess(connectionId: number, channelType: ChannelType, commonCaps: number): Buffer {
  // The fields before the capability word add up to 18 bytes, which is also the offset sent for
  // it. A field added here must change LINK_MESS_FIXED_SIZE too.
  const body = pack(
    u32(connectionId),
    u8(channelType),
    u8(0), // channel id
    u32(1), // common capability words
    u32(0), // channel capability words
    u32(LINK_MESS_FIXED_SIZE),
    u32(commonCaps),
  );
  return pack(u32(LINK_MAGIC), u32(VERSION.MAJOR), u32(VERSION.MINOR), u32(body.length), body);
}

/** Returns the size of the reply's body. */
export function parseLinkHeader(header: Buffer): number {
  const reader = new Reader(header);
  const magic = reader.u32();
  if (magic !== LINK_MAGIC)
    throw new Error(`非 SPICE 明文链路 (magic=0x${magic.toString(16)})，该端口可能是 TLS 或其他协议`);
  reader.skip(8); // version
  return reader.u32();
}

export function parseLinkReply(body: Buffer) {
  if (body.length < LINK_REPLY_FIXED_SIZE) throw new Error(`LinkReply 过短: ${body.length}`);
  const reader = new Reader(body);
  // An error code is returned, not thrown, so the caller has to look at it.
  const error = reader.u32();
  const pubKey = Buffer.from(reader.bytes(PUBLIC_KEY_SIZE));
  const commonCount = reader.u32();
  const channelCount = reader.u32();
  // Both lists share one reader: the channel words follow directly behind the common ones, so the
  // order of the two calls matters.
  const words = reader.at(reader.u32());
  const commonCaps = words.list(commonCount, () => words.u32());
  const channelCaps = words.list(channelCount, () => words.u32());
  return { error, pubKey, commonCaps, channelCaps };
}

/**
 * Accepts either DER wrapping of the key. If neither fits, the error of the second attempt reaches
 * the caller.
 */
function readPublicKey(key: Buffer): KeyObject {
  try {
    return createPublicKey({ key, format: 'der', type: 'spki' });
  } catch {
    return createPublicKey({ key, format: 'der', type: 'pkcs1' });
  }
}

/**
 * A zero byte ends the password inside the encrypted data, so "abc" goes in as four bytes.
 * publicEncrypt throws when the text is too long for the key.
 */
export const encryptTicket = (publicKey: Buffer, password: string): Buffer =>
  publicEncrypt(
    { key: readPublicKey(publicKey), padding: constants.RSA_PKCS1_OAEP_PADDING, oaepHash: 'sha1' },
    Buffer.from(`${password}\0`),
  );
