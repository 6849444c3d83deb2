import { joinCommand, splitCommand } from '@/features/containers/commandLine';
import { splitKeyValue } from '@/features/containers/keyValue';
import {
  isPathOfNode,
  isRootUser,
  parseCpus,
  parseMemory,
  parseMountValue,
  parsePortValue,
  parseRestartPolicy,
  parseVolumeValue,
  type Mount,
} from './dockerRunValues';
import { DEFAULT_NETWORK, defaultForm, isMountable, type ContainerEditorForm } from './form';

/** The options that take no value; every other one takes one, known or not. */
const SWITCH_LETTERS = 'ditPq';
const SWITCHES = [
  'rm',
  'detach',
  'interactive',
  'tty',
  'publish-all',
  'quiet',
  'init',
  'privileged',
  'read-only',
  'no-healthcheck',
  'oom-kill-disable',
  'sig-proxy',
  'disable-content-trust',
  'use-api-socket',
];

const NETWORK_MODES = ['host', 'bridge', 'none'];

interface Option {
  /** With its hyphens. */
  name: string;
  value: string;
}

/** Comments, of which vendors write some between backticks, and what continues a line in PowerShell, sh or cmd. */
const DROPPED = /`#[^`\n]*`|\s#[^'"\n]*$|[`\\^][ \t]*\r?\n/g;

const tokenizeCommandLine = (text: string): string[] => splitCommand(text.trimEnd().replace(DROPPED, ' '));

function argumentsOfRun([program, ...words]: string[]): string[] {
  if (program !== 'docker') throw new Error('请输入以 docker run 开头的命令');
  if (words[0] === 'container' && words[1] === 'run') return words.slice(2);
  return words[0] === 'run' ? words.slice(1) : words;
}

function readLongOption(word: string, nextWord: () => string | undefined): Option | undefined {
  const { key: name, value } = splitKeyValue(word);
  if (SWITCHES.includes(name.slice(2))) return undefined;
  const takesNextWord = name === word || word === '--name=';
  return { name, value: takesNextWord ? (nextWord() ?? '') : value };
}

/** Switches may come first, as in -dp 80:80 and -itw/app. */
function readLetters(word: string, nextWord: () => string | undefined): Option | undefined {
  if (word === '-rm') return undefined;
  const at = word.split('').findIndex((letter, index) => index > 0 && !SWITCH_LETTERS.includes(letter));
  if (at < 0) return undefined;
  const attached = word.slice(at + 1);
  const value = attached ? attached.replace(/^=/, '') : nextWord();
  return value === undefined ? undefined : { name: `-${word[at]}`, value };
}

/** Options end at the image: every later word belongs to the container's command. */
function separateOptions(words: string[]) {
  const rest = [...words];
  const nextWord = () => rest.shift();
  const options: Option[] = [];
  while (/^-./.test(rest[0] ?? '')) {
    const word = nextWord()!;
    if (word === '--') break;
    const option = word.startsWith('--') ? readLongOption(word, nextWord) : readLetters(word, nextWord);
    if (option) options.push(option);
  }
  const [image, ...command] = rest;
  return { options, image, command };
}

/** Files that lines share with the node for its time zone. A volume is a folder, which no container starts with there. */
const TIME_ZONE_FILES = ['/etc/localtime', '/etc/timezone'];

/** The node chooses itself where the data of a path inside the container lives. */
function addMount(form: ContainerEditorForm, { source, target }: Mount): void {
  if (isMountable(target) && !TIME_ZONE_FILES.includes(target)) form.volumes.push(target);
  if (isPathOfNode(source)) form.nodePaths.push(source);
}

function applyOption(form: ContainerEditorForm, { name, value }: Option): void {
  switch (name) {
    case '-p':
    case '--p':
    case '--publish': {
      const port = parsePortValue(value);
      if (port) form.ports.push(port);
      break;
    }
    case '-v':
    case '--v':
    case '--volume':
      addMount(form, parseVolumeValue(value));
      break;
    case '--mount':
      addMount(form, parseMountValue(value));
      break;
    case '--env-file':
      form.nodePaths.push(value);
      break;
    case '--device':
      form.nodePaths.push(value.split(':')[0]!);
      break;
    case '-e':
    case '--e':
    case '--env':
      if (value) form.env.push(splitKeyValue(value));
      break;
    case '-u':
    case '--u':
    case '--user':
      form.runAsRoot = isRootUser(value);
      break;
    case '-m':
    case '--memory':
      form.memory = parseMemory(value);
      break;
    case '--cpus':
      form.nanoCpus = parseCpus(value);
      break;
    case '--name':
      form.name = value;
      break;
    case '--net':
    case '--network':
      if (NETWORK_MODES.includes(value)) form.networkMode = value;
      else form.network = value || DEFAULT_NETWORK;
      break;
    case '--restart':
      form.restartPolicy = parseRestartPolicy(value);
      break;
    case '--l':
    case '--label':
      if (value.includes('=')) form.labels.push(value);
  }
}

/** The form that a pasted docker run line describes. Options that the editor has no field for are skipped. */
export function parseDockerRun(text: string): ContainerEditorForm {
  const { options, image, command } = separateOptions(argumentsOfRun(tokenizeCommandLine(text)));
  if (!image) throw new Error('未识别到镜像名称');

  const form = { ...defaultForm(), image, cmd: joinCommand(command), restartPolicy: parseRestartPolicy() };
  for (const option of options) applyOption(form, option);
  return form;
}
