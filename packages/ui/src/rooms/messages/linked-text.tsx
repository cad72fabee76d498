import { memo, useState } from 'react'
import { ChatMarkdown } from '../../chat'
import { useNear } from '../../kit'
import { splitLinks } from './split-links'

const UNTRUSTED = { cutLinks: splitLinks }

/**
 * A text with more characters is rendered only when it comes near the visible area: a room may open with dozens of
 * them.
 */
const LONG_TEXT_LENGTH = 500
const LONG_TEXT_PX = 300

/** The text of a room's message, which may contain Markdown and links. */
export const LinkedText = memo(({ text }: { text: string }) =>
  text.length > LONG_TEXT_LENGTH ? (
    <LongText text={text} />
  ) : (
    <ChatMarkdown text={text} untrusted={UNTRUSTED} />
  ),
)

const LongText = ({ text }: { text: string }) => {
  const { ref, near } = useNear()
  const [isRendered, setRendered] = useState(near)
  if (near && !isRendered) setRendered(true)
  return (
    <div ref={ref} style={isRendered ? undefined : { height: LONG_TEXT_PX }}>
      {isRendered && <ChatMarkdown text={text} untrusted={UNTRUSTED} />}
    </div>
  )
}
