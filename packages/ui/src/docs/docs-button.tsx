import type { EngineClient } from '@pelmoria/contract'
import { Button, Dialog, FileTextIcon, IconButton, lazyComponent, XIcon } from '../kit'
import { UI } from '../texts'
import type { ChatDocs } from './use-chat-docs'

const DocView = lazyComponent(async () => (await import('./doc-view')).DocView)

/** Opens the documents from a chat's header. There is none without a document. */
export const DocsButton = ({ docs: { list, fresh, show } }: { docs: ChatDocs }) =>
  list.docs.length > 0 && (
    <Button variant="ghost" size="sm" onClick={show}>
      <FileTextIcon size={14} />
      {UI.docsCount(list.docs.length)}
      {fresh && (
        <span role="img" aria-label={UI.docsFresh} className="size-1.5 rounded-full bg-accent-text" />
      )}
    </Button>
  )

interface DialogProps {
  client: EngineClient
  sessionKey: string
  docs: ChatDocs
}

/** The documents over the whole window. */
export const DocsDialog = ({ docs: { list, docAsk, close }, ...host }: DialogProps) => (
  <Dialog label={UI.docs} onClose={close} className="dialog-full">
    <DocView
      {...host}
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
)
