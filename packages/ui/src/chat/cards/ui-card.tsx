import type { UiCard as Card } from '@pelmoria/contract'
import { useRef, useState } from 'react'
import { type CardTheme, cardTheme } from './card-theme'
import { readFrameMessage } from './frame-message'
import { sandboxUrl } from './sandbox-url'
import { UI_CARD_COPY } from './texts'
import { useFrameActs } from './use-frame-acts'
import { useFrameMessages } from './use-frame-messages'

const START_HEIGHT = 240

type Props = {
  card: Card
  /** Takes the words that the card offers for the message box, right after the person acted in it. */
  onFollowUp?: (text: string) => void
  /** The page that runs the card. */
  src?: string
}

/** An interactive card that an agent made. It runs in a frame of its own that reaches nothing else. */
export const UiCard = ({ card, onFollowUp, src = sandboxUrl(location, 'ui-sandbox') }: Props) => {
  const frame = useRef<HTMLIFrameElement>(null)
  const [height, setHeight] = useState(card.height ?? START_HEIGHT)
  const [theme, setTheme] = useState<CardTheme>()
  // A new frame is the only way to a page whose reports can be believed again.
  const [frameKey, setFrameKey] = useState(0)
  const acts = useFrameActs(frame, () => setFrameKey(frameKey + 1))

  useFrameMessages(frame, (data) => {
    const message = readFrameMessage(data)
    switch (message?.type) {
      case 'ready': {
        const theme = cardTheme()
        setTheme(theme)
        const { html, css = '', js = '' } = card
        const render = { type: 'pelmoria-ui:render', html, css, js, theme }
        frame.current?.contentWindow?.postMessage(render, '*')
        break
      }
      case 'height':
        setHeight(message.height)
        break
      case 'send':
        if (acts.take()) onFollowUp?.(message.text)
    }
  })

  return (
    <figure className="flex flex-col gap-1.5">
      <figcaption className="font-medium">{card.title}</figcaption>
      <div
        className="overflow-hidden rounded-xl border border-border p-3"
        // The card keeps the colours that it began with, also when the page around it turns dark.
        style={{ background: theme?.['--bg'] }}
      >
        <iframe
          key={frameKey}
          ref={frame}
          src={src}
          title={UI_CARD_COPY.label(card.title)}
          sandbox="allow-scripts"
          referrerPolicy="no-referrer"
          className="block w-full"
          style={{ height }}
        />
      </div>
      <p className="text-xs text-muted-foreground">{UI_CARD_COPY.note}</p>
    </figure>
  )
}
