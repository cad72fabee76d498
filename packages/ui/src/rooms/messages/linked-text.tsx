import { memo, useState } from 'react'
import { ChatMarkdown } from '../../chat'
import { useNear } from '../../kit'
import { splitLinks } from './split-links'

const UNTRUSTED = { cutLinks: splitLinks }

/** In characters. A longer text is rendered when it comes near the view, since a room may open with dozens of them. */
const LONG = 500
const LONG_TEXT_PX = 300

/** What someone wrote in a room. */
export const LinkedText = memo(({ text }: { text: string }) =>
  text.length > LONG ? <LongText text={text} /> : <ChatMarkdown text={text} untrusted={UNTRUSTED} />,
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
