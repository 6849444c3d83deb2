import type { SpiceDrawOp } from '@bridge/spice';
import { messageOf } from '../core/ipc';
import { SpcChannel, type SpcChannelOptions } from './channel';
import type { ChannelType } from './link';
import { Reader } from './reader';

/** What a session gives the owners of its channels. */
export interface SpiceChannelContext extends Pick<SpcChannelOptions, 'dial' | 'password' | 'onError'> {
  /** Sends a drawing operation to the window. */
  emit(op: SpiceDrawOp, bytes?: Uint8Array): void;
  log(text: string): void;
  warn(text: string): void;
  /** Only with the session's diagnostic switch. */
  debug?(text: string): void;
}

interface ChannelOwner {
  name: string;
  type: ChannelType;
  onReady?(channel: SpcChannel): void;
  /** Throws for a malformed message, which is dropped. */
  onMessage?(type: number, reader: Reader): void;
}

/** Opens one of the channels that join the session which the main channel has begun. */
export function joinSession(
  context: SpiceChannelContext,
  sessionId: number,
  owner: ChannelOwner,
): SpcChannel {
  const { dial, password, onError } = context;
  return new SpcChannel(owner.name, owner.type, sessionId, {
    dial,
    password,
    onError,
    onReady(channel) {
      owner.onReady?.(channel);
      context.log(`${owner.name} 通道就绪`);
    },
    onMessage(type, body) {
      try {
        owner.onMessage?.(type, new Reader(body));
      } catch (error) {
        context.warn(`${owner.name} 消息 type=${type} 解析失败: ${messageOf(error)}`);
      }
    },
  });
}
