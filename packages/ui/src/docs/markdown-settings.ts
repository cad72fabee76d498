// The editor and the block keys read and write alike, so that a block which nobody touched compares equal.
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
 * GFM's writer keeps a typed or pasted web address from becoming a link, which whoever wrote it expects. Where the
 * address has further marks of the writer, or formatted words right behind it, they would get into the link.
 */
const withAddresses = (text: string) => text.replace(/\b(https?)\\:(?=\/\/[^\s\\*~`[]*[*~]*(?!\S))/gi, '$1:')

/** The writer for Korean emphasis replaces GFM's paragraph writer, and with it the box of a task. This writes it again. */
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

/** The plug-ins of the reading view, each with its options and the writing settings. */
export const DOC_SYNTAX = [...MARKDOWN_SYNTAX, taskBoxes].map((entry) => {
  const [plugin, options] = [entry].flat() as [Plugin<[object]>, object?]
  return { plugin, options: { ...options, ...GFM_WRITE } }
})
