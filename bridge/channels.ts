import { ai, webSearch } from './ai';
import { background } from './background';
import { backup } from './backup';
import { certificate } from './certificate';
import { credential } from './credential';
import type { Channel, EventChannel, MessageChannel, RequestChannel } from './declare';
import { aliyunDns, dnspod, rainyunDns } from './dns';
import { download } from './download';
import { edgeone } from './edgeone';
import { edgeonePages } from './edgeone-pages';
import { l2 } from './l2';
import { logger } from './logger';
import { matters } from './matters';
import { node } from './node';
import { panel } from './panel';
import { rainyunServers } from './rainyun-servers';
import { relayline } from './relayline';
import { s3 } from './s3';
import { safe } from './safe';
import { serviceCred } from './service-credential';
import { sftp } from './sftp';
import { spice } from './spice';
import { sshTerm } from './ssh-term';
import { sync } from './sync';
import { task } from './task';
import { transport, upload } from './transport';
import { version } from './version';
import { webdav } from './webdav';
import { askAi, browser, sshTermWindow, window } from './window';

/** Every channel between the windows and the main process, in the order of the methods of `api`. */
export const channels = {
  ...node,
  ...logger,
  ...task,
  ...matters,
  ...transport,
  ...upload,
  ...sshTerm,
  ...sshTermWindow,
  ...credential,
  ...backup,
  ...serviceCred,
  ...certificate,
  ...s3,
  ...sftp,
  ...webdav,
  ...dnspod,
  ...aliyunDns,
  ...rainyunDns,
  ...rainyunServers,
  ...edgeone,
  ...edgeonePages,
  ...download,
  ...window,
  ...browser,
  ...spice,
  ...safe,
  ...ai,
  ...webSearch,
  ...askAi,
  ...relayline,
  ...l2,
  ...version,
  ...panel,
  ...background,
  ...sync,
} satisfies Record<string, Channel>;

type Channels = typeof channels;
export type ChannelName = keyof Channels;
type Named<Kind> = { [C in ChannelName]: Channels[C] extends Kind ? C : never }[ChannelName];
export type RequestName = Named<RequestChannel>;
export type MessageName = Named<MessageChannel>;
export type EventName = Named<EventChannel>;

/** The function type behind a channel: what a request or message takes and returns, or what a listener is given. */
export type SignatureOf<C extends ChannelName> = NonNullable<Channels[C]['signature']>;

const channelNames = Object.keys(channels) as ChannelName[];
export const requestNames = channelNames.filter(
  (name): name is RequestName => channels[name].kind === 'request',
);
export const messageNames = channelNames.filter(
  (name): name is MessageName => channels[name].kind === 'message',
);
