import { request as httpRequest, type ClientRequest, type RequestOptions } from 'node:http';
import { request as httpsRequest } from 'node:https';
import { failOnUpgrade } from '../core/upgrade';
import { reasonOf } from './reason';

/** Opens a request to a server that the console's own authority does not vouch for. The caller ends it. */
export const requestOutside = (url: URL, options: RequestOptions): ClientRequest =>
  failOnUpgrade(url.protocol === 'https:' ? httpsRequest(url, options) : httpRequest(url, options));

/** Why such a request failed. */
export const outsideReason = (error: unknown) => reasonOf(error, '对方证书不受信任');
