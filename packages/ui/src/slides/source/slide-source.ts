import { AT_ATTR, clip, NOTES_ATTR } from '@pelmoria/contract'
import { serializeOuter } from 'parse5'
import type { EditorContext } from '../../picked'
import { attributeOf, elementsOf, textOf } from './page-elements'

export const notesOf = (source: string): string =>
  elementsOf(source)
    .filter((element) => element.tagName === 'aside' && attributeOf(element, NOTES_ATTR) !== undefined)
    .map(textOf)
    .join('\n')
    .trim()

/** The offsets of the editable elements, in document order. */
const marksOf = (source: string): number[] =>
  elementsOf(source).flatMap((element) => {
    const mark = attributeOf(element, AT_ATTR)
    return mark === undefined ? [] : [Number(mark)]
  })

/** Finds the same elements in another version of the slide, by their order. Empty if the number of elements differs. */
export const mapSelection = (before: string, after: string, offsets: readonly number[]): number[] => {
  if (before === after || offsets.length === 0) return [...offsets]
  const [old, now] = [marksOf(before), marksOf(after)]
  return old.length === now.length ? offsets.flatMap((at) => now[old.indexOf(at)] ?? []) : []
}

const MARK = new RegExp(` ${AT_ATTR}="\\d+"`, 'g')

/** Describes the selected elements for the AI. */
export const editorElements = (
  source: string,
  ats: readonly number[],
  max = 120,
): EditorContext['elements'] => {
  if (ats.length === 0) return []
  const elements = elementsOf(source)
  return ats.flatMap((at) => {
    const element = elements.find((one) => attributeOf(one, AT_ATTR) === String(at))
    if (!element) return []
    const html = serializeOuter(element).replace(MARK, '').replace(/\s+/g, ' ').trim()
    const head = clip(html, max)
    return [{ at, tag: element.tagName.toLowerCase(), head }]
  })
}
