/*
 * Covers the virtualisation host of a node: preparing its environment, reading its load and
 * firewall state, and having the firewall or an address binding put in order. The two reads yield
 * plain data, initialise yields a task reference, and the other two actions yield the whole reply.
 */
import { failingAs, LONG_TIMEOUT, TIMEOUT, type TaskRef } from '@/features/virt/api';
import { agent } from '@/lib/agent';
import { path } from '@/lib/path';

/** In percent; the traffic in megabytes a second, whatever its name says. */
export interface HostLoad {
  cpu?: number;
  memory?: number;
  disk?: number;
  upload_mbps?: number;
  download_mbps?: number;
}

/**
 * Any flag may be absent, and the reply itself may be undefined, so a reader must allow for "not
 * known" beside true and false.
 */
export interface FirewallLink {
  ufw_installed?: boolean;
  ufw_active?: boolean;
  firewalld_active?: boolean;
  rules?: { key: string; present?: boolean }[];
  /** How many stale rules still stand in the firewall. */
  extra?: number;
  last_result?: string;
  last_reconcile_at?: string;
}

export const initialise = (nodeId: string) =>
  agent(nodeId).post<TaskRef>('/virt/env/init', undefined, failingAs('提交失败'));

/**
 * Sets just a timeout and no failure text, as does readFirewallLink; the actions bring their own
 * text.
 */
export const readHostLoad = (nodeId: string) =>
  agent(nodeId).get<HostLoad | undefined>('/system', { timeout: TIMEOUT });

export const readFirewallLink = (nodeId: string) =>
  agent(nodeId).get<FirewallLink | undefined>('/virt/firewall/status', { timeout: TIMEOUT });

export const reconcileFirewall = (nodeId: string) =>
  agent(nodeId).reply('POST', '/virt/firewall/reconcile', failingAs('同步失败', LONG_TIMEOUT));

/**
 * The address is a value within the URL and so goes through the path tag.
 */
export const reassertBinding = (nodeId: string, ip: string) =>
  agent(nodeId).reply('POST', path`/virt/network/ips/${ip}/reassert`, failingAs('操作失败', LONG_TIMEOUT));
