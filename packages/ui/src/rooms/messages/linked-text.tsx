import { Component, memo } from 'react'
import { ChatMarkdown } from '../../chat'
import { splitLinks } from './split-links'

const UNTRUSTED = { cutLinks: splitLinks }

/** The parser takes seconds over quotes and lists that are nested by the hundred. */
const TOO_DEEP = /^(?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])[ \t])){32}/m

/** Drawing so many lines as one paragraph would hold up the page, for seconds with a large log. */
const WALL_LENGTH = 10_000
const FENCED = /^ *(`{3,}|~{3,})[\s\S]*?^ *\1/gm

const isWall = (text: string): boolean =>
  text.length > WALL_LENGTH &&
  text
    .replace(FENCED, '')
    .split(/\n\s*\n/)
    .some((block) => block.length > WALL_LENGTH && !block.trimStart().startsWith('|'))

type Props = { text: string }

/** What someone wrote in a room. What cannot be drawn as Markdown stands as written, and the room stays in use. */
export const LinkedText = memo(
  class extends Component<Props> {
    override state = { failed: false }

    static getDerivedStateFromError = () => ({ failed: true })

    override render() {
      const { text } = this.props
      if (this.state.failed || TOO_DEEP.test(text) || isWall(text))
        return <p className="wrap-anywhere whitespace-pre-wrap">{text}</p>
      return <ChatMarkdown text={text} untrusted={UNTRUSTED} />
    }
  },
)
