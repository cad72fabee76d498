import type { EngineClient } from '@pelmoria/contract'
import type { SyntheticEvent } from 'react'
import { flushSync } from 'react-dom'
import { Dialog, IconButton, XIcon } from '../../kit'
import { PANEL_COPY } from '../../rail/texts'
import { hasInnerLayer } from './back-layers'
import { SlidesTab } from './slides-tab'
import { SLIDES_COPY } from './texts'

const TITLE = PANEL_COPY.label['slides-editor']

type Props = { client: EngineClient; sessionKey: string; onClose: () => void; onAsk: (text: string) => void }

/** A phone's back gesture cancels the open dialog. If a layer is open inside the dialog, closes only that layer. */
const closeInnerLayerFirst = (event: SyntheticEvent) => {
  if (event.target !== event.currentTarget || !hasInnerLayer()) return
  event.preventDefault()
  history.back()
}

/** The slides tab over the whole window. */
export const SlidesSheet = ({ onClose, onAsk, ...conversation }: Props) => (
  <Dialog label={TITLE} onClose={onClose} onCancel={closeInnerLayerFirst} className="dialog-full">
    <header className="flex h-12 shrink-0 items-center justify-between pr-2 pl-4">
      <h2 className="text-sm font-semibold">{TITLE}</h2>
      <IconButton label={SLIDES_COPY.sheetClose} onClick={onClose}>
        <XIcon size={16} />
      </IconButton>
    </header>
    <SlidesTab
      {...conversation}
      remote
      layers={{ onClose }}
      onAsk={(text) => {
        flushSync(onClose) // The composer can take the focus only once the sheet has gone.
        onAsk(text)
      }}
    />
  </Dialog>
)
