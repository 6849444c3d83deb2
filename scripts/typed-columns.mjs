// A lint rule. Without its `@vue-generic` comment a column's `row` is `any`, and a misspelt field passes the type check.

/** @type {import('eslint').Rule.RuleModule} */
export const typedColumns = {
  meta: { messages: { untyped: 'Put <!-- @vue-generic {Row} --> before a column that uses its row.' } },
  create(context) {
    const { parserServices, text } = context.sourceCode;
    return parserServices.defineTemplateBodyVisitor({
      /** @param {{ range: [number, number], loc: import('eslint').AST.SourceLocation }} column */
      "VElement[rawName='el-table-column']"({ range: [start, end], loc }) {
        const usesRow = /(v-slot|#default)=/.test(text.slice(start, end));
        const isTyped = /@vue-generic \{.+\} -->\s*$/.test(text.slice(0, start));
        if (usesRow && !isTyped) context.report({ loc, messageId: 'untyped' });
      },
    });
  },
};
