/*
 * Builds the request that creates or re-creates a container from the editor's form. Texts are
 * trimmed, unusable rows are dropped, and lists of rows take the shape that the request needs.
 * Template fields win over plain variables, and the editor's own labels win over those of the
 * form. The form itself is not changed.
 */
import { splitCommand } from '@/features/containers/commandLine';
import { joinKeyValues, splitKeyValue } from '@/features/containers/keyValue';
import { restartPolicyToSend } from '@/features/containers/restartPolicy';
import { SERVICE_CRED_FIELDS } from '@/features/containers/serviceContainers';
import {
  MANAGED_BY_CONSOLE,
  MANAGED_BY_LABEL,
  type ContainerCreateRequest,
  type PortBinding,
} from '@/features/containers/types';
import {
  EVERY_ADDRESS,
  isFilled,
  isMountable,
  type AppFieldRow,
  type ContainerEditorForm,
  type EditorMode,
  type PortRow,
} from './form';
import { singlePorts } from './portRanges';

/**
 * Read again when a container is loaded for editing, to find the template whose fields it gets
 * back.
 */
export const TEMPLATE_LABEL = 'appstore-id';
/** The editor sets these itself; no label of the form may. */
export const SYSTEM_LABELS = [MANAGED_BY_LABEL, TEMPLATE_LABEL];

/** The store of service passwords trims them, so the container must get them trimmed too. */
export function valueToSend({ key, value }: AppFieldRow): string {
  const isStored = SERVICE_CRED_FIELDS.some(({ fieldKey }) => fieldKey === key);
  return isStored ? String(value).trim() : String(value);
}

function buildEnv({ env, appFields }: ContainerEditorForm): string[] {
  const entries = joinKeyValues(env);
  for (const field of appFields.filter(({ key }) => isFilled(key))) {
    // The "=" belongs to the comparison: without it, the field A would also remove a variable AB.
    const overridden = entries.findIndex((entry) => entry.startsWith(`${field.key}=`));
    if (overridden >= 0) entries.splice(overridden, 1);
    entries.push(`${field.key}=${valueToSend(field)}`);
  }
  return entries;
}

function buildPorts(rows: PortRow[]): Map<string, PortBinding[]> {
  const ports = new Map<string, PortBinding[]>();
  // Ranges are split first, so 8000-8002 on both sides becomes three keys with one binding each.
  for (const { containerPort, hostIp, hostPort } of rows.flatMap(singlePorts)) {
    const port = containerPort.trim();
    if (!port) continue;
    const binding = { hostIp: hostIp || EVERY_ADDRESS, hostPort: hostPort.trim() };
    // One container port can have several bindings, such as one per address, so a row adds to the
    // list and does not replace it.
    ports.set(port, [...(ports.get(port) ?? []), binding]);
  }
  return ports;
}

function buildLabels({ labels, source, appstoreId }: ContainerEditorForm): Record<string, string> {
  // The "=" has to come after at least one character, as a label needs a key.
  const own = labels
    .filter((label) => label.indexOf('=') > 0)
    .map(splitKeyValue)
    .map(({ key, value }) => [key.trim(), value.trim()] as const)
    .filter(([key]) => !SYSTEM_LABELS.includes(key));
  // Later entries win here, so the editor's labels stay last.
  return {
    ...Object.fromEntries(own),
    [MANAGED_BY_LABEL]: MANAGED_BY_CONSOLE,
    ...(source === 'appstore' && appstoreId && { [TEMPLATE_LABEL]: appstoreId }),
  };
}

export function buildRequest(form: ContainerEditorForm, mode: EditorMode): ContainerCreateRequest {
  const ports = buildPorts(form.ports);
  // Trimmed before sending, as a blank at the end would be part of the folder's name.
  const volumes = form.volumes.map((volume) => volume.trim()).filter(isMountable);
  const initFiles = form.initFiles.filter(isFilled);
  // A condition that is false spreads to nothing, which leaves the key out of the request
  // altogether.
  return {
    name: form.name.trim(),
    image: form.image.trim(),
    env: buildEnv(form),
    cmd: splitCommand(form.cmd),
    runAsRoot: form.runAsRoot,
    ...(ports.size > 0 && { ports: Object.fromEntries(ports) }),
    ...(volumes.length > 0 && { volumes }),
    network: form.network.trim(),
    networkMode: form.networkMode.trim(),
    restartPolicy: restartPolicyToSend(form.restartPolicy),
    nanoCpus: form.nanoCpus,
    memory: form.memory,
    labels: buildLabels(form),
    useMirror: form.useMirror,
    update: mode.type === 'edit',
    rootMount: form.rootMount && volumes.length > 0,
    ...(initFiles.length > 0 && { initFiles }),
  };
}
