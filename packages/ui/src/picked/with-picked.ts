import { IMAGES_PER_MESSAGE, MESSAGE_IMAGES_MAX_BASE64, type MethodParams } from '@pelmoria/contract'
import { withAttachments } from './message-text'
import type { EditorContext, NotedElement } from './picked-element'

type Message = MethodParams<'zun.send'>

/** Adds the picked elements to the message. An element whose screenshot does not fit is sent without it. */
export const withPicked = (
  message: Message,
  elements: readonly NotedElement[],
  ctx: EditorContext | null,
): Message => {
  const { images: pasted = [], files = [] } = message
  const images = [...pasted]
  let size = [...pasted, ...files].reduce((sum, { data }) => sum + data.length, 0)
  const fitted = elements.map((element) => {
    const { image } = element
    if (
      !image ||
      images.length >= IMAGES_PER_MESSAGE ||
      size + image.data.length > MESSAGE_IMAGES_MAX_BASE64
    ) {
      return { ...element, image: null }
    }
    images.push(image)
    size += image.data.length
    return element
  })
  const text = withAttachments(message.text, fitted, pasted.length + 1, ctx)
  return { ...message, text, ...(images.length > 0 && { images }) }
}
