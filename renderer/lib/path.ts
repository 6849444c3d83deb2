/**
 * Builds a request path from values that come from outside: path`/containers/${name}/logs?tail=${lines}`.
 * Every value is percent-encoded. One that would lead to another path is refused.
 */
export function path(texts: TemplateStringsArray, ...values: (string | number | boolean)[]): string {
  return values.reduce<string>((built, value, index) => {
    const text = String(value);
    if (!built.includes('?') && ['', '.', '..'].includes(text)) throw new Error(`名称无效: "${text}"`);
    return built + encodeURIComponent(text) + texts[index + 1];
  }, texts[0]!);
}
