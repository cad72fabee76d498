import { AT_ATTR } from '@pelmoria/contract'
import { commentRemovals } from './comments'
import { srcOf } from './picture-path'
import { BYTE_ORDER_MARK, sourceTreeOrEmpty } from './source-tree'
import { attributeText, insertion, replacement, spliced } from './splice'

/** Returns the address from which a page can load a picture of the frame's folder, or null. */
export type PictureUrl = (src: string) => string | null

/**
 * The text that is sent to a page: editable elements have their offsets as an attribute, and stored comments are
 * removed.
 */
export const markElements = (raw: string, picture?: PictureUrl, tree = sourceTreeOrEmpty(raw)): string => {
  const splices = commentRemovals(tree)
  // Remove the byte-order mark: in front of the doctype it would switch the page to quirks mode.
  if (raw.startsWith(BYTE_ORDER_MARK)) splices.push({ start: 0, end: 1, text: '' })
  for (const [at, element] of tree.elements) {
    splices.push(insertion(element.nameEnd, ` ${AT_ATTR}="${at}"`))
    const src = element.tag === 'img' ? element.attribute('src') : undefined
    const url = src && srcOf(src.value) ? picture?.(src.value) : null
    if (src && url) splices.push(replacement(src, attributeText('src', url)))
  }
  return spliced(raw, splices)
}
