import { Button, Dialog, FileTextIcon, IconButton, lazyComponent, XIcon } from '../kit'
import type { ToolButtonProps } from '../rail'
import { UI } from '../texts'

const DocView = lazyComponent(async () => (await import('./doc-view')).DocView)

/** Opens the documents over the chat. Hidden while the conversation has none. */
export const DocsButton = ({ client, chat: { docs, state } }: ToolButtonProps) => {
  const { list, hasNewDoc, open, show, close, docAsk } = docs
  return (
    <>
      {list.docs.length > 0 && (
        <Button variant="ghost" size="sm" onClick={show}>
          <FileTextIcon size={14} />
          {UI.docsCount(list.docs.length)}
          {hasNewDoc && (
            <span role="img" aria-label={UI.docsFresh} className="size-1.5 rounded-full bg-accent-text" />
          )}
        </Button>
      )}
      {open && state.key !== null && (
        <Dialog key={state.key} label={UI.docs} onClose={close} className="dialog-full">
          <DocView
            client={client}
            sessionKey={state.key}
            docs={list.docs}
            tooBig={list.tooBig}
            available={list.available}
            loaded={list.loaded}
            pick={docAsk}
            onSaved={list.reload}
            actions={
              <IconButton label={UI.docClose} onClick={close}>
                <XIcon size={16} />
              </IconButton>
            }
          />
        </Dialog>
      )}
    </>
  )
}
