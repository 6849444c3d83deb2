import { computed, onScopeDispose, shallowRef, watch } from 'vue';
import { getAppTemplate } from '@/features/app-templates/catalogue';
import { inspectContainer, listContainers } from '@/features/containers/api';
import { MANAGED_BY_CONSOLE, MANAGED_BY_LABEL, type NodeContainer } from '@/features/containers/types';
import { parseDockerRun } from './dockerRun';
import { formOfContainer } from './fromContainer';
import { formOfTemplate } from './fromTemplate';
import { fixHostPorts } from './hostPorts';
import { joinPorts } from './portRanges';
import { useContainerEditor } from './useContainerEditor';

/** The container that the page was opened to edit, until the form is filled. Like the form, it outlives the page. */
const wanted = shallowRef<NodeContainer & { fixPorts: boolean }>();

/** The three ways to fill the editor's form. One that fails throws and leaves the form as it was. */
export function useContainerLoader() {
  const { replaceForm, revision } = useContainerEditor();

  /** The only read whose reply still counts. */
  const awaited = shallowRef<Promise<unknown>>();
  const discardLoad = () => void (awaited.value = undefined);
  function discardWanted() {
    discardLoad();
    wanted.value = undefined;
  }
  watch(revision, discardWanted, { flush: 'sync' });
  onScopeDispose(discardLoad);

  /** Returns false when the load was discarded before its reply came. */
  async function loadForEdit(nodeId: string, name: string, fixPorts = false): Promise<boolean> {
    const read = Promise.all([
      inspectContainer(nodeId, name, { failed: '获取容器配置失败' }),
      fixPorts && listContainers(nodeId),
    ]);
    awaited.value = read;
    await Promise.allSettled([read]);
    if (awaited.value !== read) return false;
    awaited.value = undefined;

    const [record, containers] = await read;
    const managed = record.labels?.[MANAGED_BY_LABEL] === MANAGED_BY_CONSOLE;
    const fields = formOfContainer(record);
    fields.ports = joinPorts(containers ? fixHostPorts(fields.ports, containers) : fields.ports);
    replaceForm(fields, { type: 'edit', managed, nodeId });
    return true;
  }

  function loadFromAppstore(id: string): void {
    const template = getAppTemplate(id);
    if (!template) throw new Error(`应用模板不存在: ${id}`);
    replaceForm(formOfTemplate(template));
  }

  return {
    loading: computed(() => awaited.value !== undefined),
    wanted,
    discardLoad,
    discardWanted,
    loadForEdit,
    loadFromAppstore,
    loadFromCommand: (text: string) => replaceForm(parseDockerRun(text)),
  };
}
