import type { EngineClient } from '@pelmoria/contract'
import { Dialog, IconButton, ScrollArea, XIcon } from '../kit'
import { UI } from '../texts'
import { CardsPanel } from './cards-panel'
import { CARDS_UI } from './texts'

export const CardsSheet = ({ client, onClose }: { client: EngineClient; onClose: () => void }) => (
  <Dialog label={CARDS_UI.title} onClose={onClose} className="dialog-full">
    <div className="flex shrink-0 items-center justify-between p-3 pl-4">
      <h2 className="text-lg font-semibold">{CARDS_UI.title}</h2>
      <IconButton label={`${CARDS_UI.title} ${UI.close}`} onClick={onClose}>
        <XIcon size={16} />
      </IconButton>
    </div>
    <ScrollArea label={CARDS_UI.title} className="min-h-0 flex-1 px-4 pb-4">
      <CardsPanel client={client} />
    </ScrollArea>
  </Dialog>
)
