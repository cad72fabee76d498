import { type Editor, inputRulesCtx, SchemaReady } from '@milkdown/core'
import { emphasisSchema, hrSchema, orderedListSchema, strongSchema } from '@milkdown/preset-commonmark'
import { strikethroughSchema } from '@milkdown/preset-gfm'
import { markRule } from '@milkdown/prose'
import { InputRule, wrappingInputRule } from '@milkdown/prose/inputrules'
import type { NodeType } from '@milkdown/prose/model'
import { liftTarget } from '@milkdown/prose/transform'

/** Typing "12. " begins a list. If a day follows, as in "12. 25. ", it was a date, and the list becomes text again. */
const dateRule = (list: NodeType) =>
  new InputRule(
    /^\d{1,2}\.\s$/,
    ({ doc, tr }, _, start, end) => {
      const $start = doc.resolve(start)
      const begun = $start.depth > 2 ? $start.node(-2) : undefined
      if (begun?.type !== list || begun.childCount > 1) return null
      tr.insertText(' ', end).insertText(`${begun.attrs.order}. `, start)
      const line = tr.doc.resolve(start).blockRange()
      const depth = line && liftTarget(line)
      return line && typeof depth === 'number' ? tr.lift(line, depth) : null
    },
    { undoable: false },
  )

/** A line of dashes becomes a horizontal rule when the person presses Enter. */
const lineRule = (line: NodeType) =>
  new InputRule(
    /^(-{3,}|_{3,}|\*{3,})\n$/,
    ({ doc, tr }, _, start, end) => {
      const $start = doc.resolve(start)
      const at = $start.index(-1)
      if (!$start.node(-1).canReplaceWith(at, at, line)) return null
      return tr.delete(start, end).insert($start.before(), line.create())
    },
    { undoable: false },
  )

/**
 * Characters such as "*" and "~" become formatting only around separate words, since Korean text has other uses for
 * them: ranges have a tilde ("월~금, 토~일"), a star behind a word marks a note or a product, "__월__일" is a blank to fill
 * in, and "*^^*" is a face. A year with a full stop begins a date ("2026. 3. 5. 회의"), not a numbered list.
 */
export const typingRules: Parameters<Editor['use']>[0] = (ctx) => async () => {
  await ctx.wait(SchemaReady)
  const orderedList = orderedListSchema.type(ctx)
  ctx.update(inputRulesCtx, (rules) => [
    ...rules,
    markRule(
      /(?<![\p{L}\p{N}*])\*(?=[^\s*])(?=[^*]*[\p{L}\p{N}])([^*]*[^\s*])\*$/u,
      emphasisSchema.type(ctx),
    ),
    markRule(/(?<![\p{L}\p{N}*])\*\*(?=[^\s*])([^*]*[^\s*])\*\*$/u, strongSchema.type(ctx)),
    markRule(/(?<![\p{L}\p{N}_])__(?=[^\s_]{2})([^_]*[^\s_])__$/u, strongSchema.type(ctx)),
    markRule(/(?<![\p{L}\p{N}~])~~(?=[^\s~])(.*[^\s~])~~$/u, strikethroughSchema.type(ctx)),
    wrappingInputRule(
      /^\s*(\d{1,3})\.\s$/,
      orderedList,
      ([, number]) => ({ order: Number(number) }),
      ([, number], list) => list.childCount + list.attrs.order === Number(number),
    ),
    dateRule(orderedList),
    lineRule(hrSchema.type(ctx)),
  ])
}
