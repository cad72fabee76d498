import { useState } from 'react'
import { flushSync } from 'react-dom'
import { Button, Dialog, IconButton, ScrollArea, XIcon } from '../kit'
import { UI } from '../texts'
import { ModFrame } from './frame/mod-frame'
import { type ModHost, openInNewWindow } from './mod-host'
import { ModsManage } from './mods-manage'
import { placed } from './placed'
import { MOD_COPY } from './texts'
import type { ModList } from './use-mods'

type Props = ModHost & { list: ModList; onClose: () => void }

/** The tab mods and the management list, for windows without a rail. */
export const ModsSheet = ({ client, sessionKey, list, onSend, onOpenDoc, onClose }: Props) => {
  const tabs = placed(list.mods, 'tab')
  const [pickedId, setPickedId] = useState(tabs[0]?.id)
  const picked = tabs.find(({ id }) => id === pickedId)
  if (pickedId && !picked) setPickedId(undefined)

  /** Closes the dialog first, since elements behind it cannot get the focus. */
  const afterClosing = (then?: (text: string) => void) => (text: string) => {
    flushSync(onClose)
    then?.(text)
  }

  return (
    <Dialog label={MOD_COPY.tab} onClose={onClose} className="dialog-full">
      <div className="flex shrink-0 items-start gap-2 p-3">
        <div className="flex min-w-0 flex-1 flex-wrap gap-1">
          {[...tabs, { id: undefined, name: MOD_COPY.tab }].map(({ id, name }) => (
            <Button
              key={id ?? ''}
              variant="ghost"
              aria-pressed={id === pickedId}
              onClick={() => setPickedId(id)}
            >
              {name}
            </Button>
          ))}
        </div>
        <IconButton label={`${MOD_COPY.tab} ${UI.close}`} onClick={onClose}>
          <XIcon size={16} />
        </IconButton>
      </div>
      {picked ? (
        <ModFrame
          client={client}
          sessionKey={sessionKey}
          mod={picked}
          onSend={afterClosing(onSend)}
          onOpenDoc={afterClosing(onOpenDoc)}
          onOpenUrl={openInNewWindow}
        />
      ) : (
        <ScrollArea label={MOD_COPY.tab} className="min-h-0 flex-1 px-4 pb-4">
          <ModsManage client={client} sessionKey={sessionKey} {...list} onMods={list.set} />
        </ScrollArea>
      )}
    </Dialog>
  )
}
