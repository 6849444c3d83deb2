/*
 * Answers Electron's dialogs from the file named in SHELL_DIALOG_ANSWERS, or else by running
 * zenity; without a display and without that file the outcome is fixed or an error. File dialogs
 * go through `choosePaths` and message boxes through `questionOf`. Both take their lines from the
 * file by one shared counter, so the order in which dialogs are asked for decides which line each
 * gets. Error boxes use no line.
 */
import { execFile, spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { isHeadless } from '../commandLine';

type Options = Electron.OpenDialogOptions & Electron.SaveDialogOptions;
type Kind = 'open' | 'save';

/**
 * Grows only when a line was there, so lines added to the file later are still found.
 */
let usedAnswers = 0;

/** Without a display, or for a test, the answers stand in a file: a line each, paths separated by tabs. */
function nextAnswer(file: string): string[] {
  // A missing file counts as an empty one: the single '' is removed below and no answers are left.
  const lines = existsSync(file) ? readFileSync(file, 'utf8').split('\n') : [''];
  if (lines.at(-1) === '') lines.pop(); // what follows the last line's end is no line
  const answer = lines[usedAnswers];
  if (answer === undefined) return [];
  usedAnswers++;
  // "a\tb" gives two paths. An empty line gives none, which cancels a file dialog but still uses
  // up the line.
  return answer.split('\t').filter(Boolean);
}

/** What zenity printed, or undefined when its dialog was cancelled. */
function zenity(args: string[]): Promise<string | undefined> {
  return new Promise((resolve, reject) => {
    execFile('zenity', args, (error, output) => {
      // ENOENT means that the program was not found. Other failures, such as the exit code after a
      // cancel, count as no answer.
      if (error?.code === 'ENOENT') reject(new Error('无法打开对话框：这台电脑未安装 zenity，请安装后重试'));
      else resolve(error ? undefined : output);
    });
  });
}

async function askWithZenity(kind: Kind, { title, defaultPath, filters = [], properties = [] }: Options) {
  const has = (property: string) => (properties as string[]).includes(property);
  // The arguments go to zenity without a shell, so titles and paths need no quoting.
  const chosen = await zenity([
    '--file-selection',
    '--separator=\n',
    ...(kind === 'save' ? ['--save', '--confirm-overwrite'] : []),
    ...(has('openDirectory') ? ['--directory'] : []),
    ...(has('multiSelections') ? ['--multiple'] : []),
    ...(title ? [`--title=${title}`] : []),
    ...(defaultPath ? [`--filename=${defaultPath}`] : []),
    ...filters.map(({ name, extensions }) => {
      // A filter named Images with png and jpg becomes "Images | *.png *.jpg".
      const patterns = extensions.map((extension) => (extension === '*' ? '*' : `*.${extension}`));
      return `--file-filter=${name} | ${patterns.join(' ')}`;
    }),
  ]);
  // The output ends with a line break, which would otherwise add an empty path.
  return chosen?.split('\n').filter(Boolean) ?? [];
}

async function choosePaths(kind: Kind, options: Options) {
  const answers = process.env.SHELL_DIALOG_ANSWERS;
  if (answers) return nextAnswer(answers);
  return isHeadless ? [] : askWithZenity(kind, options);
}

/** Each dialog may be given the window that it belongs to before its options. */
const optionsOf = <Kind extends object>(args: unknown[]) => (args.at(-1) ?? {}) as Kind;

function questionOf(args: unknown[]) {
  const options = optionsOf<Electron.MessageBoxOptions>(args);
  // Without a `cancelId`, a cancelled box answers with the default button, and without that with
  // the first.
  const { message, detail, title = '', buttons = ['OK'], defaultId = 0, cancelId = defaultId } = options;
  const answers = process.env.SHELL_DIALOG_ANSWERS;
  // This uses up a line of the file, so it must run once for each dialog. When the lines have run
  // out the answer is '' and not undefined, so zenity is not started and the response is
  // `cancelId`.
  return {
    answer: answers ? (nextAnswer(answers)[0] ?? '') : undefined,
    args: [
      '--list',
      '--hide-header',
      `--title=${title}`,
      `--text=${[message, detail].filter(Boolean).join('\n\n')}`,
      '--column=',
      ...buttons,
    ],
    responseTo(chosen: string | undefined) {
      // zenity prints the label of the chosen row and a line break: with the buttons Yes and No,
      // "No\n" gives 1. Of two equal labels the first one counts.
      const response = buttons.indexOf(chosen?.trim() ?? '');
      return response === -1 ? cancelId : response;
    },
  };
}

export const dialog = {
  async showOpenDialog(...args: unknown[]): Promise<Electron.OpenDialogReturnValue> {
    const filePaths = await choosePaths('open', optionsOf(args));
    return { canceled: filePaths.length === 0, filePaths };
  },

  async showSaveDialog(...args: unknown[]): Promise<Electron.SaveDialogReturnValue> {
    const [filePath = ''] = await choosePaths('save', optionsOf(args));
    return { canceled: filePath === '', filePath };
  },

  /** Fails where nobody can be asked. */
  async showMessageBox(...args: unknown[]): Promise<Electron.MessageBoxReturnValue> {
    const question = questionOf(args);
    if (question.answer === undefined && isHeadless) throw new Error('没有可以显示对话框的桌面');
    const chosen = question.answer ?? (await zenity(question.args));
    return { response: question.responseTo(chosen), checkboxChecked: false };
  },

  showMessageBoxSync(...args: unknown[]): number {
    const question = questionOf(args);
    // Blocks the whole process until zenity ends. Without a display it gives '', and so
    // `cancelId`, where `showMessageBox` throws.
    const ask = () => (isHeadless ? '' : spawnSync('zenity', question.args, { encoding: 'utf8' }).stdout);
    return question.responseTo(question.answer ?? ask());
  },

  showErrorBox(title: string, content: string) {
    console.error(`${title}: ${content}`);
    // Nobody waits for this box, and its failure is dropped because the text is already on the
    // console. Without markup, characters such as < and & appear as they are.
    if (!isHeadless)
      zenity(['--error', '--no-markup', `--title=${title}`, `--text=${content}`]).catch(() => {});
  },
};
