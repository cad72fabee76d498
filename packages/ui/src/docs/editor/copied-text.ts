import type { Fragment } from '@milkdown/prose/model'

/**
 * The plain text for the clipboard, as the reading view copies it: one line per block, table cells separated by tabs.
 */
export const copiedText = (copied: Fragment, between = '\n'): string =>
  copied.firstChild?.isInline
    ? copied.textBetween(0, copied.size)
    : copied.content
        .map(({ type, content }) => copiedText(content, type.spec.tableRole === 'row' ? '\t' : '\n'))
        .join(between)
