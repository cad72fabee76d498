// Shared by the editor and the comparison of blocks, so that a block without edits compares equal.
import type { Options } from 'remark-stringify'
import type { Plugin } from 'unified'
import { MARKDOWN_SYNTAX } from '../chat/markdown/syntax'

export const STRINGIFY = {
  bullet: '-',
  rule: '-',
  emphasis: '*',
  strong: '*',
  fence: '`',
  fences: true,
  listItemIndent: 'one',
} satisfies Options

const GFM_WRITE = { tablePipeAlign: false }

/**
 * GFM's writer escapes the colon of a web address ("https\:"), which would no longer be a link. This removes the
 * escape, except where other escapes or formatted text follow: they would become part of the link.
 */
const withAddresses = (text: string) => text.replace(/\b(https?)\\:(?=\/\/[^\s\\*~`[]*[*~]*(?!\S))/gi, '$1:')

/**
 * The writer for Korean emphasis replaces GFM's paragraph writer, which also writes the checkbox of a task. This adds
 * it again.
 */
const taskBoxes: Plugin = function () {
  const writers = this.data().toMarkdownExtensions ?? []
  const write = writers.at(-1)?.handlers?.paragraph
  if (!write) throw new Error('No paragraph writer to extend.')
  const paragraph: typeof write = (node, parent, state, info) => {
    const checked = parent?.type === 'listItem' && parent.children[0] === node ? parent.checked : null
    const box = typeof checked === 'boolean' ? `[${checked ? 'x' : ' '}] ` : ''
    return box + withAddresses(write(node, parent, state, info))
  }
  writers.push({ handlers: { paragraph } })
}

/** The reading view's plugins. The options for writing Markdown are added to each one's own. */
export const DOC_SYNTAX = [...MARKDOWN_SYNTAX, taskBoxes].map((entry) => {
  const [plugin, options] = [entry].flat() as [Plugin<[object]>, object?]
  return { plugin, options: { ...options, ...GFM_WRITE } }
})
