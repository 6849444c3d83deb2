import type { KeyValue } from '@/features/containers/keyValue';
import type { PortBinding, RestartPolicy } from '@/features/containers/types';

/** A port on this address is reachable only from the node itself. */
export const LOCAL_ADDRESS = '127.0.0.1';
export const EVERY_ADDRESS = '0.0.0.0';
export const DEFAULT_NETWORK = 'kvr-network';

export const NANO_PER_CPU = 1e9;
export const MB = 1024 ** 2;
export const GB = 1024 ** 3;

export type EnvRow = KeyValue;

export interface PortRow extends PortBinding {
  /** Such as "80" or "53/udp". */
  containerPort: string;
}

/** A variable that the template presents as a field of its own. */
export interface AppFieldRow {
  key: string;
  label: string;
  /** "password", "number" or "select"; any other is a text. */
  type: string;
  value: string | number | boolean;
  autoGenerate: boolean;
  /** The password that the editor last made up for this field. */
  generated?: string;
  required: boolean;
  description: string;
  options?: string[];
}

/** Named as in `ContainerCreateRequest`, in the shape that the inputs need. */
export interface ContainerEditorForm {
  name: string;
  image: string;
  env: EnvRow[];
  /** One line, as `splitCommand` reads it. */
  cmd: string;
  runAsRoot: boolean;
  ports: PortRow[];
  volumes: string[];
  /** Paths of the node that an imported line uses. What is in them does not get into the container. */
  nodePaths: string[];
  network: string;
  networkMode: string;
  restartPolicy: RestartPolicy;
  nanoCpus: number;
  memory: number;
  /** Each KEY=VALUE. No section shows them. */
  labels: string[];
  useMirror: boolean;
  rootMount: boolean;
  initFiles: string[];
  source: 'manual' | 'appstore';
  nameLocked: boolean;
  imageOptions: string[];
  appFields: AppFieldRow[];
  appstoreId: string;
}

export interface EditorMode {
  /** "edit" re-creates the container that the form was loaded from. */
  type: 'create' | 'edit';
  /** The console created that container. */
  managed: boolean;
  /** The node of that container; empty while creating. */
  nodeId: string;
}

export const defaultForm = (): ContainerEditorForm => ({
  name: '',
  image: '',
  env: [],
  cmd: '',
  runAsRoot: false,
  ports: [],
  volumes: [],
  nodePaths: [],
  network: DEFAULT_NETWORK,
  networkMode: '',
  restartPolicy: { name: 'always', maximumRetryCount: 0 },
  nanoCpus: 0,
  memory: 0,
  labels: [],
  useMirror: false,
  rootMount: false,
  initFiles: [],
  source: 'manual',
  nameLocked: false,
  imageOptions: [],
  appFields: [],
  appstoreId: '',
});

export const defaultMode = (): EditorMode => ({ type: 'create', managed: false, nodeId: '' });

export const isFilled = (value: AppFieldRow['value']) => String(value).trim() !== '';

/** The editor sends no other path, so its data would end with the container. */
export const isMountable = (volume: string) => volume.trim().startsWith('/');
