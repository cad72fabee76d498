import { memo } from 'react'
import { ChatMarkdown } from '../../chat'
import { splitLinks } from './split-links'

const UNTRUSTED = { cutLinks: splitLinks }

/** What someone wrote in a room. */
export const LinkedText = memo(({ text }: { text: string }) => (
  <ChatMarkdown text={text} untrusted={UNTRUSTED} />
))
