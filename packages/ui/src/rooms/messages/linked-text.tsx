import { Component, memo } from 'react'
import { ChatMarkdown } from '../../chat'
import { splitLinks } from './split-links'

const UNTRUSTED = { cutLinks: splitLinks }

/** The parser takes seconds over quotes and lists that are nested by the hundred. */
const TOO_DEEP = /^(?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])[ \t])){32}/m

type Props = { text: string }

/** What someone wrote in a room. What cannot be drawn as Markdown stands as written, and the room stays in use. */
export const LinkedText = memo(
  class extends Component<Props> {
    override state = { failed: false }

    static getDerivedStateFromError = () => ({ failed: true })

    override render() {
      const { text } = this.props
      if (this.state.failed || TOO_DEEP.test(text))
        return <p className="wrap-anywhere whitespace-pre-wrap">{text}</p>
      return <ChatMarkdown text={text} untrusted={UNTRUSTED} />
    }
  },
)
