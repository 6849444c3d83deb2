/*
 * Answers the model's calls for the panel's manual from texts held in memory. Documents and skills
 * share one lookup over a `Library`, which carries its own wording for the replies, while the page
 * navigation is a single fixed text.
 */
import {
  featureDocsContent,
  featureDocsDirectory,
  pageNavigation,
  skillsContent,
  skillsDirectory,
  type DocDirectoryEntry,
} from '../manual/texts';
import type { ToolResult } from './execute';

/** The directory as the model reads it: a numbered line for each text. */
function formatDirectory(directory: DocDirectoryEntry[]): string {
  // Keywords and summary are left out when empty, so that no bare separator is left in the line.
  const lines = directory.map(({ id, title, keywords, summary }, index) =>
    [
      `${index + 1}. [${id}] ${title}`,
      ...(keywords.length ? [`关键词：${keywords.join('、')}`] : []),
      ...(summary ? [summary] : []),
    ].join(' | '),
  );
  return lines.join('\n') || '（暂无文档）';
}

interface Library {
  directory: DocDirectoryEntry[];
  content: Map<string, string>;
  title: string;
  kind: string;
  /**
   * Told as a failure when no id is given and the directory has no entries.
   */
  empty: string;
}

const featureDocs: Library = {
  directory: featureDocsDirectory,
  content: featureDocsContent,
  title: '功能文档目录',
  kind: '文档',
  empty: '功能文档库暂未填充内容，无法提供面板功能的具体说明。请告诉用户该信息并建议其稍后再试。',
};

const skills: Library = {
  directory: skillsDirectory,
  content: skillsContent,
  title: '技巧目录',
  kind: '技巧',
  empty: '技巧库暂未填充内容，暂无使用技巧可提供。',
};

/** One text by its exact id; what there is without an id, or with one that nothing has. */
function lookUp({ directory, content, title, kind, empty }: Library, id: unknown): ToolResult {
  // The id comes unchecked from the model. One that is no string finds nothing, and a missing or
  // empty one leads on to the directory.
  const found = content.get(id as string);
  if (found) return { success: true, result: found };
  const list = formatDirectory(directory);
  // The list goes along so that the model can pick an existing id in its next call.
  if (id) return { success: false, result: `错误：${kind} "${id}" 不存在。\n\n现有${kind}：\n${list}` };
  return directory.length
    ? { success: true, result: `【${title}】\n\n${list}` }
    : { success: false, result: empty };
}

export const executeGetFeatureDocs = ({ docId }: { docId?: unknown }) => lookUp(featureDocs, docId);
export const executeGetSkill = ({ skillId }: { skillId?: unknown }) => lookUp(skills, skillId);
export const executeGetPageNav = (): ToolResult => ({ success: true, result: pageNavigation });
