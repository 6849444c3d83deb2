import type { Component } from 'vue';
import type { ContainerRecord } from '@/features/containers/types';

export type EnvMode = 'pending' | 'managed' | 'custom';

export interface EnvTab {
  name: string;
  label: string;
  /** Takes `env` and the `props` below, and may emit `data-changed` to have the page's list read again. */
  component: Component;
  props?: object;
}

/** A row of the table in `kinds.ts`. */
export interface EnvKind {
  /** The value of the label `kvr.kind`; also the route's last segment and the first of the agent's paths. */
  id: string;
  /** The drawer's title, before the container's name. */
  title: string;
  loadingText: string;
  emptyText: string;
  /** The application template that "创建" opens. */
  appId: string;
  /** What "文件管理" opens, inside the container. */
  folder: string;
  /** Set when the agent can take over the start of these containers. Until it has, only the first tab can be chosen. */
  modes?: {
    /** The wrapper script that the images put before the command. */
    entrypoint?: string;
  };
  /** Set when an agent may be too old for the kind: what the operator is told then. */
  legacy?: string;
  /** The card's button for the drawer. */
  openLabel: string;
  showsCommand?: boolean;
  /** No task changes what the cards show, so the list stays when the task monitor closes. */
  ignoresTasks?: boolean;
  tabs: EnvTab[];
}

/** One container on one node: the owner of all that a tab shows. It never changes while the tab lives. */
export interface Environment {
  kind: EnvKind;
  nodeId: string;
  containerName: string;
}

export interface EnvContainer extends ContainerRecord {
  /** None for a kind without modes. */
  mode?: EnvMode;
}
