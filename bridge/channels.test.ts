import { expect, test } from 'vitest';
import { channels, type ChannelName } from './channels';
import { eventMethodName, methodName } from './names';

const named = (kind: string) => Object.entries(channels).filter(([, channel]) => channel.kind === kind);

test('the bridge is whole', () => {
  expect(named('request')).toHaveLength(157);
  expect(named('message')).toHaveLength(18);
  expect(named('event')).toHaveLength(19);
});

test.each<[ChannelName, string]>([
  ['node:regenCA', 'nodeRegenCA'],
  ['s3:download-dir', 's3DownloadDir'],
  ['ssh:term-window:open', 'sshTermWindowOpen'],
  ['web-search:getConfig', 'webSearchGetConfig'],
  ['transport:http', 'transportHttp'],
  ['transport:ws:send', 'wsSend'],
  ['aliyundns:recordList', 'aliyunDnsRecordList'],
  ['rainyundns:recordList', 'rainyunDnsRecordList'],
  ['rainyunservers:vncUrl', 'rainyunServerVncUrl'],
  ['spice:input', 'spiceSendInput'],
])('%s is called %s', (channel, method) => {
  expect(methodName(channel)).toBe(method);
});

test.each<[ChannelName, string, string]>([
  ['task:progress', 'taskOnProgress', 'taskOffProgress'],
  ['ai:chat:tool_start', 'aiChatOnToolStart', 'aiChatOffToolStart'],
  ['transport:ws:event', 'wsOnEvent', 'wsOffEvent'],
  ['upload:file:progress', 'uploadOnProgress', 'uploadOffProgress'],
  ['sync:status-changed', 'syncOnStatusChanged', 'syncOffStatusChanged'],
  ['ask-ai', 'onAskAi', 'offAskAi'],
])('%s is followed with %s and left with %s', (channel, on, off) => {
  expect([eventMethodName(channel, 'on'), eventMethodName(channel, 'off')]).toEqual([on, off]);
});
