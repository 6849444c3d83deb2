/*
 * Merges the declarations of the families into one flat object, from which the page's `Api` type
 * and the name types at the end are derived. A later spread replaces an earlier member of the same
 * name without a type error, so method names must differ across families. `satisfies` checks that
 * each member is a channel or a local function but keeps its own kind and signature, which an
 * annotation would widen away.
 */
import { ai, webSearch } from './ai';
import { background } from './background';
import { backup } from './backup';
import { certificate } from './certificate';
import { credential } from './credential';
import { local, type Channel, type LocalFunction, type MessageChannel, type RequestChannel } from './declare';
import { aliyunDns, dnspod, rainyunDns } from './dns';
import { download } from './download';
import { edgeone } from './edgeone';
import { edgeonePages } from './edgeone-pages';
import { l2 } from './l2';
import { operatorLog } from './logger';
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
import { askAi, browser, sshTermWindow, titleBar } from './window';

/** Every channel between the windows and the main process, in the order of the methods of `api`. */
export const channels = {
  ...node,
  ...operatorLog,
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
  /** The full local path of a dropped or chosen file; empty when it has none. */
  getDroppedPath: local<(file: unknown) => string>(),
  ...download,
  ...titleBar,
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
} satisfies Record<string, Channel | LocalFunction>;

type Channels = typeof channels;
/**
 * Maps each method name to itself when its declaration is of the wanted kind and to `never`
 * otherwise, then reads the union of these values, where `never` vanishes. For `RequestChannel`,
 * `aiChat` stays and `aiChatCancel`, a message, drops out.
 */
type Named<Kind> = { [M in keyof Channels]: Channels[M] extends Kind ? M : never }[keyof Channels];
export type RequestName = Named<RequestChannel>;
export type MessageName = Named<MessageChannel>;
