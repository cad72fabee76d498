import { type Editor, inputRulesCtx, SchemaReady } from '@milkdown/core'
import { emphasisSchema, orderedListSchema } from '@milkdown/preset-commonmark'
import { strikethroughSchema } from '@milkdown/preset-gfm'
import { markRule } from '@milkdown/prose'
import { wrappingInputRule } from '@milkdown/prose/inputrules'

/**
 * Signs become formatting only around words of their own: Korean writes ranges with a tilde ("월~금, 토~일"), and a
 * star behind a word is a note or a product. A year begins a date ("2026. 3. 5. 회의") and no numbered list.
 */
export const typingRules: Parameters<Editor['use']>[0] = (ctx) => async () => {
  await ctx.wait(SchemaReady)
  ctx.update(inputRulesCtx, (rules) => [
    ...rules,
    markRule(/(?<![\p{L}\p{N}*])\*(?=[^\s*])([^*]*[^\s*])\*$/u, emphasisSchema.type(ctx)),
    markRule(/(?<![\p{L}\p{N}~])~~(?=[^\s~])(.*[^\s~])~~$/u, strikethroughSchema.type(ctx)),
    wrappingInputRule(
      /^\s*(\d{1,3})\.\s$/,
      orderedListSchema.type(ctx),
      ([, number]) => ({ order: Number(number) }),
      ([, number], list) => list.childCount + list.attrs.order === Number(number),
    ),
  ])
}
