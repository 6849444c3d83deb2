import type { AppTemplate, AppTemplateField } from '@/features/app-templates/types';
import type { AppFieldRow, ContainerEditorForm, EnvRow } from './form';
import { generateContainerName, generateFieldPassword } from './generators';

function toFieldRow(field: AppTemplateField, value?: string): AppFieldRow {
  const { key, label, type = 'text', autoGenerate = false, required = false, description = '' } = field;
  const isGenerated = value === undefined && type === 'password' && autoGenerate;
  const generated = isGenerated ? generateFieldPassword() : undefined;
  return {
    key,
    label: label || key,
    type,
    value: value ?? generated ?? field.default ?? '',
    autoGenerate,
    generated,
    required,
    description,
    ...(field.options && { options: [...field.options] }),
  };
}

export const initAppFields = (fields: readonly AppTemplateField[]) =>
  fields.map((field) => toFieldRow(field));

/** Moves a container's variables back into the fields of the template that it was made from. */
export function extractFieldsFromEnv(env: EnvRow[], fields: readonly AppTemplateField[]) {
  const values = new Map(env.map(({ key, value }) => [key, value]));
  return {
    env: env.filter((row) => !fields.some(({ key }) => key === row.key)),
    appFields: fields.map((field) => toFieldRow(field, values.get(field.key))),
  };
}

/** What ties a form to its template, for a new container and for an existing one. */
export const templateOrigin = ({ id, images }: AppTemplate): Partial<ContainerEditorForm> => ({
  source: 'appstore',
  appstoreId: id,
  imageOptions: [...images],
});

/** Every list and row is a copy: the form changes, the catalogue does not. */
export const formOfTemplate = (template: AppTemplate): Partial<ContainerEditorForm> => ({
  ...templateOrigin(template),
  name: template.containerName || generateContainerName(template.id),
  nameLocked: template.nameLocked,
  image: template.images[0] ?? '',
  cmd: template.command,
  runAsRoot: template.runAsRoot,
  network: template.network,
  networkMode: template.networkMode,
  ports: template.ports.map((row) => ({ ...row })),
  env: template.env.map((row) => ({ ...row })),
  volumes: [...template.volumes],
  rootMount: template.rootMount,
  initFiles: [...(template.initFiles ?? [])],
  labels: [...(template.labels ?? [])],
  appFields: initAppFields(template.fields),
});
