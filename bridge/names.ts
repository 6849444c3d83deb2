/** Channels whose methods are spoken differently from how the channel is written. */
const SPOKEN = {
  'transport:ws:': 'ws:',
  'upload:file:progress': 'upload:progress',
  'aliyundns:': 'aliyunDns:',
  'rainyundns:': 'rainyunDns:',
  'rainyunservers:': 'rainyunServer:',
  'spice:input': 'spice:send:input',
} as const;

type Respoken<C extends string> = {
  [P in keyof typeof SPOKEN]: C extends `${P}${infer Rest}` ? `${(typeof SPOKEN)[P]}${Rest}` : never;
}[keyof typeof SPOKEN];
type Spoken<C extends string> = [Respoken<C>] extends [never] ? C : Respoken<C>;

type Camel<C extends string> = C extends `${infer A}:${infer B}`
  ? `${Camel<A>}${Capitalize<Camel<B>>}`
  : C extends `${infer A}-${infer B}`
    ? `${Camel<A>}${Capitalize<Camel<B>>}`
    : C extends `${infer A}_${infer B}`
      ? `${Camel<A>}${Capitalize<Camel<B>>}`
      : C;

type Last<C extends string> = C extends `${string}:${infer Rest}` ? Last<Rest> : C;
type Before<C extends string> = C extends `${infer Head}:${Last<C>}` ? Head : never;
type ListenerName<C extends string, Verb extends 'on' | 'off'> = C extends `${string}:${string}`
  ? `${Camel<Before<C>>}${Capitalize<Verb>}${Capitalize<Camel<Last<C>>>}`
  : `${Verb}${Capitalize<Camel<C>>}`;

/** `node:list` is called `nodeList`. */
export type MethodName<C extends string> = Camel<Spoken<C>>;
/** `task:progress` is followed with `taskOnProgress` and left with `taskOffProgress`. */
export type EventMethodName<C extends string, Verb extends 'on' | 'off'> = ListenerName<Spoken<C>, Verb>;

const capitalize = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);

const camel = (channel: string) =>
  channel
    .split(/[:_-]/)
    .map((piece, index) => (index === 0 ? piece : capitalize(piece)))
    .join('');

function spoken(channel: string): string {
  const [written, said] = Object.entries(SPOKEN).find(([prefix]) => channel.startsWith(prefix)) ?? ['', ''];
  return said + channel.slice(written.length);
}

export const methodName = (channel: string) => camel(spoken(channel));

export function eventMethodName(channel: string, verb: 'on' | 'off'): string {
  const name = spoken(channel);
  const colon = name.lastIndexOf(':');
  if (colon < 0) return verb + capitalize(camel(name));
  return camel(name.slice(0, colon)) + capitalize(verb) + capitalize(camel(name.slice(colon + 1)));
}
