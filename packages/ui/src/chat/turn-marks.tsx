/*
 * Picks the messages with the role `user` and draws a button for each of the last 40, in list
 * order. The start of a message's text serves as both the accessible name and the tooltip, and a
 * click hands the message's id to `onPick`.
 */
import type { ChatMessage } from '@pelmoria/contract'
import { rovingList, tooltip } from '../kit'
import { UI } from '../texts'

/**
 * With 45 sent messages the first five get no mark; with 40 or fewer, `slice` keeps them all.
 */
const MAX_MARKS = 40

type Props = { messages: ChatMessage[]; onPick: (id: string) => void }

/**
 * A short line for each of the person's latest messages, along the edge of the chat. A click scrolls to the message.
 */
export const TurnMarks = ({ messages, onPick }: Props) => {
  const sent = messages.filter(({ role }) => role === 'user')
  // A single message leaves nothing to choose between, so not even an empty landmark is rendered.
  if (sent.length < 2) return null
  return (
    <nav
      ref={rovingList}
      aria-label={UI.turnMarks}
      className="absolute top-1/2 left-1 z-10 flex -translate-y-1/2 flex-col in-data-phone:left-0"
    >
      {sent.slice(-MAX_MARKS).map(({ id, text }) => {
        // The button has no visible text, so a message with an empty text needs the fallback to
        // have a name.
        const label = text.slice(0, 60) || UI.turnMark
        return (
          <button
            key={id}
            type="button"
            aria-label={label}
            {...tooltip(label, 'right')}
            onClick={() => onPick(id)}
            className="group flex h-2.5 w-5 items-center px-1"
          >
            <span className="h-0.5 w-2 rounded-full bg-muted-foreground/35 transition-[width,background-color] group-hover:w-3 group-hover:bg-foreground group-focus-visible:w-3 group-focus-visible:bg-foreground" />
          </button>
        )
      })}
    </nav>
  )
}
