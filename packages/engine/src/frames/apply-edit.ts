import {
  type DesignEdit,
  type EditRecord,
  escapeText,
  MAX_PX,
  NOTES_ATTR,
  TYPED_BREAK,
} from '@pelmoria/contract'
import { applyComment } from './comments'
import { EditError } from './edit-error'
import { designEditOf } from './edit-record'
import { type SourceElement, sourceTree } from './source-tree'
import { attributeText, insertion, replacement, type Splice, spliced } from './splice'
import { withDeclarations } from './style-values'

type ElementEdit = Exclude<EditRecord, { notes: unknown } | { comment: unknown }>

/** Whether the edit changes nothing but its own element. Only such edits can share a batch. */
export const isElementEdit = (edit: EditRecord): edit is ElementEdit =>
  !('notes' in edit || 'comment' in edit)

const px = (value: number, least: number): string =>
  `${Math.round(Math.min(Math.max(value, least), MAX_PX))}px`

const declarationsFor = (edit: Exclude<ElementEdit, { src: string }>): Record<string, string> => {
  if ('text' in edit) return { 'white-space': 'pre-line' }
  if ('move' in edit) return { translate: `${px(edit.move.x, -MAX_PX)} ${px(edit.move.y, -MAX_PX)}` }
  if ('size' in edit)
    return { width: px(edit.size.w, 1), height: px(edit.size.h, 1), 'box-sizing': 'border-box' }
  return edit.style
}

const setAttribute = (element: SourceElement, name: string, value: string): Splice => {
  const [old, text] = [element.attribute(name), attributeText(name, value)]
  return old ? replacement(old, text) : insertion(element.nameEnd, ` ${text}`)
}

const removeAttribute = (raw: string, element: SourceElement, name: string): Splice[] => {
  const old = element.attribute(name)
  if (!old) return []
  let { start } = old
  // If the next attribute follows without a blank of its own, the blanks before this one must stay.
  if (/[\s/>]/.test(raw.charAt(old.end))) while (/[\t\n\f\r ]/.test(raw.charAt(start - 1))) start--
  return [{ start, end: old.end, text: '' }]
}

const setText = (raw: string, { startTag, endTag, onlyText }: SourceElement, text: string): Splice => {
  if (!endTag || !onlyText || raw.slice(startTag.end, endTag.start).includes('<'))
    throw new EditError('editNotText')
  return { start: startTag.end, end: endTag.start, text: escapeText(text.replaceAll(TYPED_BREAK, '\n')) }
}

const setPicture = (raw: string, element: SourceElement, src: string): Splice[] => {
  if (element.tag !== 'img' || element.parentTag === 'picture') throw new EditError('editNotImage')
  return [
    ...['srcset', 'sizes'].flatMap((name) => removeAttribute(raw, element, name)),
    setAttribute(element, 'src', src),
  ]
}

/** The splices for all edits of one element. Of several texts or pictures the last one counts; styles are combined. */
const elementSplices = (raw: string, element: SourceElement, edits: ElementEdit[]): Splice[] => {
  const splices = new Map<'text' | 'src' | 'style', Splice[]>()
  let style = element.attribute('style')?.value ?? ''
  for (const edit of edits) {
    if ('text' in edit) splices.set('text', [setText(raw, element, edit.text)])
    if ('src' in edit) splices.set('src', setPicture(raw, element, edit.src))
    else if (!('text' in edit) || edit.text.includes(TYPED_BREAK)) {
      // A text needs a style only to show its typed line breaks.
      style = withDeclarations(style, declarationsFor(edit))
      splices.set('style', [setAttribute(element, 'style', style)])
    }
  }
  return [...splices.values()].flat()
}

/** Writes the speaker notes into the page's first notes element, and removes any others. */
const applyNotes = (raw: string, notes: string): string => {
  const { body, elements } = sourceTree(raw)
  const text = escapeText(notes)
  const asides = [...elements.values()].filter(
    (element) => element.tag === 'aside' && element.attribute(NOTES_ATTR),
  )
  if (asides.length === 0) {
    return notes === '' ? raw : spliced(raw, [insertion(body.end, `<aside ${NOTES_ATTR}>${text}</aside>\n`)])
  }

  const splices: Splice[] = []
  for (const { startTag, endTag } of asides.sort((a, b) => a.startTag.start - b.startTag.start)) {
    if (!endTag) throw new EditError('editNotesShape')
    const last = splices.at(-1)
    if (!last) splices.push({ start: startTag.end, end: endTag.start, text })
    else if (startTag.start >= last.end) splices.push({ start: startTag.start, end: endTag.end, text: '' })
  }
  return spliced(raw, splices)
}

/**
 * Applies the edits; every other byte stays as it was. All offsets refer to `raw`, so the page is parsed only once. A
 * notes or comment edit must be the only one. Throws `EditError`.
 */
export const applyEdits = (raw: string, edits: DesignEdit[]): string => {
  const byOffset = new Map<number, ElementEdit[]>()
  for (const { at, edit } of [...edits].sort((a, b) => b.at - a.at)) {
    if (!designEditOf(edit)) throw new EditError('editBadValue')
    if (isElementEdit(edit)) byOffset.set(at, [...(byOffset.get(at) ?? []), edit])
    else if (edits.length > 1) throw new EditError('editBatchBad')
    else return 'notes' in edit ? applyNotes(raw, edit.notes) : applyComment(raw, at, edit.comment)
  }

  const { elements } = sourceTree(raw)
  const splices = [...byOffset].flatMap(([at, own]) => {
    const element = elements.get(at)
    if (!element) throw new EditError('editNoElement')
    return elementSplices(raw, element, own)
  })
  return spliced(raw, splices)
}

export const applyEdit = (raw: string, at: number, edit: EditRecord): string =>
  applyEdits(raw, [{ at, edit }])
