import { EventEmitter } from 'node:events';

export class Session extends EventEmitter {
  constructor(readonly partition: string) {
    super();
  }
}

const sessions = new Map<string, Session>();

function fromPartition(partition: string) {
  let known = sessions.get(partition);
  if (!known) sessions.set(partition, (known = new Session(partition)));
  return known;
}

export const session = {
  fromPartition,
  get defaultSession() {
    return fromPartition('');
  },
};
