import { getAppTemplate } from '@/features/app-templates/catalogue';
import { isFilled, type ContainerEditorForm } from './form';

/** With more names, the question's buttons would leave the window. */
const MOST_NAMED = 15;

/**
 * The engine reports what an image sets as the container's own, so the next image would run with it: the variables
 * from PATH on, which follow those of the container, and the command. Returns what the question before an update says
 * of them.
 */
export function imageChangeNote(
  formerImage: string | undefined,
  { image, env, cmd, appstoreId }: ContainerEditorForm,
): string {
  const names = env.map(({ key }) => key.trim());
  if (!names.includes('PATH') || !formerImage || formerImage === image.trim()) return '';
  const variables = names.slice(names.indexOf('PATH')).filter(isFilled);
  const named = variables.length > MOST_NAMED ? [`PATH 及其后的 ${variables.length - 1} 个变量`] : variables;
  const command = isFilled(cmd) && !getAppTemplate(appstoreId)?.command ? ['启动命令'] : [];
  return (
    `镜像已更换，而${['环境变量', ...command].join('和')}仍是旧镜像的值。` +
    `请先核对 ${[...named, ...command].join('、')}：来自旧镜像的可以删除，新镜像有自己的值。`
  );
}
