/*
 * Colours code for the answers in the conversation, with the core of highlight.js and a chosen set
 * of languages. The code is cut into stretches of up to 60 lines, each coloured by itself and
 * joined again in order. The results of the last call are kept in a map shared by all callers, so
 * code that grows at its end has only its last stretches coloured again.
 */
import highlighter from 'highlight.js/lib/core';
import apache from 'highlight.js/lib/languages/apache';
import bash from 'highlight.js/lib/languages/bash';
import c from 'highlight.js/lib/languages/c';
import cpp from 'highlight.js/lib/languages/cpp';
import csharp from 'highlight.js/lib/languages/csharp';
import css from 'highlight.js/lib/languages/css';
import diff from 'highlight.js/lib/languages/diff';
import dockerfile from 'highlight.js/lib/languages/dockerfile';
import dos from 'highlight.js/lib/languages/dos';
import go from 'highlight.js/lib/languages/go';
import http from 'highlight.js/lib/languages/http';
import ini from 'highlight.js/lib/languages/ini';
import java from 'highlight.js/lib/languages/java';
import javascript from 'highlight.js/lib/languages/javascript';
import json from 'highlight.js/lib/languages/json';
import lua from 'highlight.js/lib/languages/lua';
import makefile from 'highlight.js/lib/languages/makefile';
import markdown from 'highlight.js/lib/languages/markdown';
import nginx from 'highlight.js/lib/languages/nginx';
import perl from 'highlight.js/lib/languages/perl';
import php from 'highlight.js/lib/languages/php';
import powershell from 'highlight.js/lib/languages/powershell';
import properties from 'highlight.js/lib/languages/properties';
import python from 'highlight.js/lib/languages/python';
import ruby from 'highlight.js/lib/languages/ruby';
import rust from 'highlight.js/lib/languages/rust';
import shell from 'highlight.js/lib/languages/shell';
import sql from 'highlight.js/lib/languages/sql';
import typescript from 'highlight.js/lib/languages/typescript';
import xml from 'highlight.js/lib/languages/xml';
import yaml from 'highlight.js/lib/languages/yaml';

/** What answers about servers and their programs are written in. */
const languages = {
  apache,
  bash,
  c,
  cpp,
  csharp,
  css,
  diff,
  dockerfile,
  dos,
  go,
  http,
  ini,
  java,
  javascript,
  json,
  lua,
  makefile,
  markdown,
  nginx,
  perl,
  php,
  powershell,
  properties,
  python,
  ruby,
  rust,
  shell,
  sql,
  typescript,
  xml,
  yaml,
};
// Runs once as the module loads; the core knows no language by itself, and `highlight` returns
// undefined for those not registered.
for (const [name, language] of Object.entries(languages)) highlighter.registerLanguage(name, language);

/** Lines that are coloured at a time. */
const STRETCH = /(?:[^\n]*\n){1,60}|[^\n]+$/g;

/** The stretches of the code that was drawn last: an answer that grows costs only its newest lines. */
let coloured = new Map<string, string>();

/** The code as coloured HTML; undefined for a language that is not known. */
export function highlight(code: string, language: string): string | undefined {
  // Aliases that a language brings along count as known too. Returning before the maps are
  // exchanged keeps the earlier stretches for the next call.
  if (!highlighter.getLanguage(language)) return undefined;
  // Only what this call uses goes into the new map, so it never holds more than one piece of code.
  // Two blocks drawn in turn therefore push each other out.
  const before = coloured;
  coloured = new Map();
  // 130 complete lines give stretches of 60, 60 and 10. A last line without its line break is a
  // stretch of its own, so while it grows the others keep their keys. Empty code matches nothing,
  // hence the empty array.
  const stretches = code.match(STRETCH) ?? [];
  return stretches
    .map((stretch) => {
      // The same text is coloured differently in another language, so the language is part of the
      // key.
      const key = `${language} ${stretch}`;
      // A stretch can begin in the middle of a construct, and an answer can hold fragments; syntax
      // that is illegal there must not stop the colouring.
      const html =
        before.get(key) ?? highlighter.highlight(stretch, { language, ignoreIllegals: true }).value;
      coloured.set(key, html);
      return html;
    })
    .join('');
}
