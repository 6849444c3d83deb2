/*
 * Turns the record of an inspected container into the form that the editor shows. The record is
 * first laid over the default form, so what it lacks becomes blank, zero or a default. If a label
 * then names a template that the catalogue has, the variables of that template's fields leave the
 * plain list and become field rows. Nothing in the record is changed.
 */
import { getAppTemplate } from '@/features/app-templates/catalogue';
import { joinCommand } from '@/features/containers/commandLine';
import { splitKeyValue } from '@/features/containers/keyValue';
import type { ContainerInspectRecord } from '@/features/containers/types';
import { defaultForm, EVERY_ADDRESS, type ContainerEditorForm, type PortRow } from './form';
import { extractFieldsFromEnv, templateOrigin } from './fromTemplate';
import { SYSTEM_LABELS, TEMPLATE_LABEL } from './request';

function transformPorts(ports: ContainerInspectRecord['ports']): PortRow[] {
  // A port without bindings is exposed but not published, so it gets no row.
  const rows = Object.entries(ports ?? {}).flatMap(([containerPort, bindings]) =>
    (bindings ?? []).map(({ hostIp, hostPort }) => ({
      containerPort,
      hostIp: !hostIp || hostIp === '::' ? EVERY_ADDRESS : hostIp,
      hostPort: String(hostPort ?? ''),
    })),
  );
  // An engine lists a public port twice, for IPv4 and for IPv6, but refuses to publish it twice.
  return [...new Map(rows.map((row) => [JSON.stringify(row), row])).values()];
}

const transformLabels = (labels: ContainerInspectRecord['labels']): string[] =>
  Object.entries(labels ?? {})
    .filter(([key]) => !SYSTEM_LABELS.includes(key))
    .map(([key, value]) => `${key}=${value}`);

/**
 * An absent network stays empty and does not become the default one of a new form.
 */
const transformContainerConfig = (record: ContainerInspectRecord): ContainerEditorForm => ({
  ...defaultForm(),
  name: record.name ?? '',
  image: record.image ?? '',
  env: Array.isArray(record.env) ? record.env.map(splitKeyValue) : [],
  cmd: joinCommand(record.cmd),
  runAsRoot: record.runAsRoot ?? false,
  ports: transformPorts(record.ports),
  volumes: record.volumes ?? [],
  network: record.network ?? '',
  networkMode: record.networkMode ?? '',
  restartPolicy: {
    name: record.restartPolicy?.name ?? 'always',
    maximumRetryCount: record.restartPolicy?.maximumRetryCount ?? 0,
  },
  nanoCpus: record.nanoCpus ?? 0,
  memory: record.memory ?? 0,
  labels: transformLabels(record.labels),
  rootMount: record.rootMount ?? false,
});

/** A container that was made from a template of the catalogue gets that template's fields back. */
export function formOfContainer(record: ContainerInspectRecord): ContainerEditorForm {
  const form = transformContainerConfig(record);
  const template = getAppTemplate(record.labels?.[TEMPLATE_LABEL] ?? '');
  if (!template) return form;
  // The order matters: the shortened variable list has to replace the one in the form, or a
  // field's variable would be shown twice.
  return { ...form, ...templateOrigin(template), ...extractFieldsFromEnv(form.env, template.fields) };
}
