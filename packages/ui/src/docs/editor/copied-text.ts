import type { Fragment } from '@milkdown/prose/model'

/** What is copied as plain text, as from the reading view: a line for each block, and a table's cells parted by tabs. */
export const copiedText = (copied: Fragment, between = '\n'): string =>
  copied.firstChild?.isInline
    ? copied.textBetween(0, copied.size)
    : copied.content
        .map(({ type, content }) => copiedText(content, type.spec.tableRole === 'row' ? '\t' : '\n'))
        .join(between)
