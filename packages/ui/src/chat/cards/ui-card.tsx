import type { UiCard as Card } from '@pelmoria/contract'
import { useRef } from 'react'
import { ForeignFrame, type ForeignPageRef } from '../../foreign-frame'
import { useKeptState } from '../../unsaved'
import { type CardTheme, cardTheme } from './card-theme'
import { readFrameMessage } from './frame-message'
import { UI_CARD_COPY } from './texts'

const START_HEIGHT = 240

interface Looks {
  height: number
  /** The card keeps its first colours, even when the page changes to dark. */
  theme?: CardTheme
}

type Props = {
  card: Card
  /** Identifies the card in this window. The person's entries are kept under it while another conversation is shown. */
  place: string
  /** Receives text for the message box when the person sends it from the card. */
  onFollowUp?: (text: string) => void
}

/**
 * An interactive card that an agent made. Its sandboxed frame can load files from the web, but cannot reach the
 * application.
 */
export const UiCard = ({ card, place, onFollowUp }: Props) => {
  const frame = useRef<ForeignPageRef>(null)
  const [{ height, theme }, setLooks] = useKeptState<Looks>(place, { height: card.height ?? START_HEIGHT })

  const handleMessage = (data: unknown) => {
    const message = readFrameMessage(data)
    switch (message?.type) {
      case 'ready': {
        const theme = cardTheme()
        setLooks((looks) => ({ ...looks, theme }))
        const { html, css = '', js = '' } = card
        frame.current?.post({ type: 'pelmoria-ui:render', html, css, js, theme })
        break
      }
      case 'height': {
        const { height } = message
        setLooks((looks) => ({ ...looks, height }))
        break
      }
      case 'send':
        if (frame.current?.consumeAct()) onFollowUp?.(message.text) // only writes the text into the message box
    }
  }

  return (
    <figure className="flex flex-col gap-1.5">
      <figcaption className="font-medium">{card.title}</figcaption>
      <div
        className="overflow-hidden rounded-xl border border-border p-3"
        style={{ background: theme?.['--bg'] }}
      >
        <ForeignFrame
          ref={frame}
          name={UI_CARD_COPY.label(card.title)}
          page="ui-sandbox"
          keptAs={place}
          onMessage={handleMessage}
          style={{ height }}
        />
      </div>
      <p className="text-xs text-muted-foreground">{UI_CARD_COPY.note}</p>
    </figure>
  )
}
