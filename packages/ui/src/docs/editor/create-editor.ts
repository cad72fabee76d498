import {
  Editor,
  editorViewOptionsCtx,
  nodesCtx,
  remarkPluginsCtx,
  remarkStringifyOptionsCtx,
  rootCtx,
} from '@milkdown/core'
import { history } from '@milkdown/plugin-history'
import {
  commonmark,
  emphasisStarInputRule,
  emphasisUnderscoreInputRule,
  hardbreakSchema,
  inlineCodeSchema,
  insertHrInputRule,
  linkSchema,
  remarkPreserveEmptyLinePlugin,
  strongInputRule,
  syncHeadingIdPlugin,
  wrapInOrderedListInputRule,
} from '@milkdown/preset-commonmark'
import { gfm, strikethroughInputRule, strikethroughSchema } from '@milkdown/preset-gfm'
import type { EditorView, NodeViewConstructor } from '@milkdown/prose/view'
import { safeUrl } from '../../chat/markdown/addresses'
import { DOC_SYNTAX, STRINGIFY } from '../markdown-settings'
import { deleteBeforeComposing, pressBelowEnd, selectBeside, typeBesideSelection } from './beside-blocks'
import { cellBreaks } from './cell-breaks'
import { copiedText } from './copied-text'
import { setKeys } from './keys'
import { pasteIntoTable } from './paste-into-table'
import { pastePictures } from './paste-pictures'
import { pastedBlocks } from './pasted-blocks'
import { storableHtml } from './pasted-html'
import { tidyTree } from './tidy-tree'
import { typingRules } from './typing-rules'
import { UNREAD_BLOCKS } from './unread-blocks'

const EXCLUDED_PLUGINS: unknown[] = [
  // Would store each empty paragraph as "<br />".
  ...remarkPreserveEmptyLinePlugin,
  // Goes through all headings at each key press, for ids that nothing uses.
  syncHeadingIdPlugin,
  // These remove characters from ordinary text such as "견적서_김대리_v2", and turn a date into a list. `typingRules`
  // replaces them.
  emphasisStarInputRule,
  emphasisUnderscoreInputRule,
  strongInputRule,
  strikethroughInputRule,
  wrapInOrderedListInputRule,
  // Replaces the whole paragraph at "---", so the text typed next would join the paragraph below.
  insertHrInputRule,
]

/** A list item draws its checkbox to the left of itself, so a click there toggles the task. */
const toggleTask = (view: EditorView, { target, clientX }: MouseEvent): boolean => {
  if (!(target instanceof HTMLElement) || !target.dataset.checked) return false
  if (clientX >= target.getBoundingClientRect().left) return false
  const item = view.posAtDOM(target, 0) - 1
  view.dispatch(view.state.tr.setNodeAttribute(item, 'checked', target.dataset.checked !== 'true'))
  return true
}

/**
 * Lets the keyboard leave the editor with Escape, then Tab, as in a sheet: Tab alone indents or moves through a table.
 */
const keyboardExit = () => {
  let leaving = false
  return (_view: EditorView, { key }: KeyboardEvent): boolean => {
    const leaves = leaving && key === 'Tab'
    leaving = key === 'Escape' || (leaving && key === 'Shift')
    return leaves
  }
}

/** Like the reading view, the editor loads no picture from a web address and shows the alternative text instead. */
const picture: NodeViewConstructor = ({ attrs: { src, alt } }) => {
  const inline = src.startsWith('data:') && safeUrl(src, 'src')
  // Without the span, Chrome puts text typed right behind the picture at the start of the paragraph.
  const dom = document.createElement('span')
  dom.className = inline ? 'inline-block max-w-full' : 'text-muted-foreground'
  dom.append(inline ? Object.assign(new Image(), { src, alt }) : alt || src)
  return { dom }
}

/**
 * Stands for the part of the document that has not loaded yet. Its element is reused: a new one would make the browser
 * restyle all blocks after it.
 */
const unreadMark: NodeViewConstructor = ({ type }) => ({
  dom: Object.assign(document.createElement('div'), { className: 'doc-unread' }),
  update: (node) => node.type === type,
})

/** The editor is empty and read-only until `loadText` is done. */
export const createEditor = (root: HTMLElement, label: string): Promise<Editor> =>
  Editor.make()
    .config((ctx) => {
      ctx.set(rootCtx, root)
      ctx.set(remarkPluginsCtx, [...DOC_SYNTAX, { plugin: cellBreaks, options: {} }] as never)
      ctx.update(nodesCtx, (nodes) => nodes.concat([['unread', UNREAD_BLOCKS]]))
      // Code holds only text: a line break or a footnote number in it would be stored as empty code.
      ctx.update(inlineCodeSchema.key, (schemaOf) => (schemaCtx) => {
        const schema = schemaOf(schemaCtx)
        const { match, runner } = schema.toMarkdown
        return {
          ...schema,
          toMarkdown: { match, runner: (state, mark, node) => node.isText && runner(state, mark, node) },
        }
      })
      // Text typed right behind a link does not become part of the link.
      ctx.update(linkSchema.key, (schemaOf) => (schemaCtx) => ({ ...schemaOf(schemaCtx), inclusive: false }))
      // Pasted text whose lines are separated only by line breaks, such as a copied message, keeps them.
      ctx.update(hardbreakSchema.key, (schemaOf) => (schemaCtx) => ({
        ...schemaOf(schemaCtx),
        linebreakReplacement: true,
      }))
      // Office programs use these tags for struck-out text.
      ctx.update(strikethroughSchema.key, (schemaOf) => (schemaCtx) => {
        const schema = schemaOf(schemaCtx)
        return { ...schema, parseDOM: [{ tag: 's, strike' }, ...(schema.parseDOM ?? [])] }
      })
      setKeys(ctx)
      // Replaces the editor's own options, whose handlers leave some text unescaped.
      ctx.set(remarkStringifyOptionsCtx, {
        ...STRINGIFY,
        handlers: { root: (tree, _, state, info) => state.containerFlow(tidyTree(tree), info) },
      })
      const { handleKeyDown, beforeinput } = typeBesideSelection()
      ctx.set(editorViewOptionsCtx, {
        attributes: {
          class: 'chat-markdown',
          role: 'textbox',
          'aria-label': label,
          'aria-multiline': 'true',
        },
        editable: () => false,
        nodeViews: { image: picture, unread: unreadMark },
        handleDOMEvents: {
          click: toggleTask,
          keydown: keyboardExit(),
          beforeinput,
          compositionstart: deleteBeforeComposing,
          mousedown: pressBelowEnd,
        },
        handleKeyDown,
        createSelectionBetween: selectBeside,
        clipboardTextSerializer: ({ content }) => copiedText(content),
        handlePaste: (view, event, slice) => pastePictures(view, event) || pasteIntoTable(view, event, slice),
        transformPastedHTML: storableHtml,
      })
    })
    .use([...commonmark, ...gfm].filter((plugin) => !EXCLUDED_PLUGINS.includes(plugin)))
    .use(typingRules)
    .use(pastedBlocks)
    .use(history)
    .create()
