import { type ComponentProps, type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { takeFirstField } from '../../first-screen'

type Props = Omit<ComponentProps<'div'>, 'ref' | 'children'> & {
  ref: RefObject<HTMLTextAreaElement | null>
  value: string
  /** An undefined value removes the attribute. */
  attributes: Record<string, string | number | undefined>
}

/**
 * The text area of a message box. React does not create it, since the first one is already part of the page: somebody
 * may be writing there when the application appears around it.
 */
export const MessageField = ({ ref, value, attributes, ...events }: Props) => {
  const place = useRef<HTMLDivElement>(null)

  useLayoutEffect(() => {
    const { current } = place
    if (!current) return
    const existing = current.querySelector('textarea') ?? takeFirstField(current)
    ref.current = existing ?? current.appendChild(document.createElement('textarea'))
    return () => {
      ref.current = null
    }
  }, [ref])

  useLayoutEffect(() => {
    for (const [name, value] of Object.entries(attributes)) {
      if (value === undefined) ref.current?.removeAttribute(name)
      else ref.current?.setAttribute(name, String(value))
    }
  })

  // Setting the same text would end the syllable that is being composed.
  useLayoutEffect(() => {
    if (ref.current && ref.current.value !== value) ref.current.value = value
  }, [ref, value])

  // Send the text if Enter was pressed in the first screen, before there was a chat that could send it.
  useEffect(() => {
    if (ref.current?.dataset.toSend === undefined) return
    delete ref.current.dataset.toSend
    ref.current.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  }, [ref])

  return <div {...events} ref={place} className="contents" />
}
