import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import type { Zone } from '../dns/zone';

const HEADER_LENGTH = 12;
/** A pointer to the question's name, type TXT, class IN, no time to live. */
const TXT_ANSWER = Buffer.from([0xc0, HEADER_LENGTH, 0, 16, 0, 1, 0, 0, 0, 0]);

/** The CA looks from places that a new record reaches later than the resolvers. */
const LAG_MS = 20_000;

function replyTo(query: Buffer, txt: Zone['txt']): Buffer {
  const labels: string[] = [];
  let end = HEADER_LENGTH;
  for (; query[end]; end += query[end]! + 1)
    labels.push(query.toString('ascii', end + 1, end + 1 + query[end]!));
  const question = query.subarray(HEADER_LENGTH, end + 5);
  const values = query.readUInt16BE(end + 1) === 16 ? txt(labels.join('.')) : [];
  const header = Buffer.from([query[0]!, query[1]!, 0x84, 0, 0, 1, 0, values.length, 0, 0, 0, 0]);
  const answers = values.flatMap((value) => [
    TXT_ANSWER,
    Buffer.from([0, value.length + 1, value.length]),
    Buffer.from(value, 'ascii'),
  ]);
  return Buffer.concat([header, question, ...answers]);
}

/** Serves the zone's TXT records over UDP, where the CA looks for them. */
export async function startNameServer(zone: Zone) {
  let isLying = false;
  let lag = LAG_MS;
  const txt = (name: string) => (isLying ? ['wrong'] : zone.txt(name, Date.now() - lag));
  const socket = createSocket('udp4', (query, from) =>
    socket.send(replyTo(query, txt), from.port, from.address),
  );
  await once(socket.bind(0, '127.0.0.1'), 'listening');
  return {
    address: `127.0.0.1:${socket.address().port}`,
    /** From now on the CA finds a wrong value, whatever the resolvers show. */
    lie: (lying = true) => void (isLying = lying),
    /** From now on it has each record at once, for a console whose pauses are shortened. */
    keepUp: () => void (lag = 0),
    stop: () => void socket.close(),
  };
}
