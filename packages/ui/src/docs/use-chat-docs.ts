import type { EngineClient } from '@pelmoria/contract'
import { useCallback, useState } from 'react'
import { type DocPick, newestDoc, useDocs } from './use-docs'

export type ChatDocs = ReturnType<typeof useChatDocs>

/** A chat's documents and the request to show one. With `docsHere` they open in a dialog, because there is no rail. */
export const useChatDocs = (client: EngineClient, sessionKey: string | null, docsHere: boolean) => {
  const list = useDocs(client, docsHere ? sessionKey : null)
  const [docAsk, setDocAsk] = useState<DocPick>()
  const [open, setOpen] = useState(false)
  const [seen, setSeen] = useState<number>()
  const newest = newestDoc(list.docs)?.updatedAt ?? 0
  if (list.loaded && (seen === undefined || open) && seen !== newest) setSeen(newest)

  const requestDoc = useCallback((name: string) => setDocAsk((last) => ({ name, n: (last?.n ?? 0) + 1 })), [])
  const openDoc = useCallback(
    (name: string) => {
      requestDoc(name)
      if (docsHere) setOpen(true)
    },
    [requestDoc, docsHere],
  )
  return {
    list,
    open,
    /** A document was written since the dialog was last open. */
    hasNewDoc: seen !== undefined && newest > seen,
    docAsk,
    /** Shows the document in the rail. For the rail's tools. */
    requestDoc,
    /** Shows the document in the rail or the dialog. For links and buttons in the chat. */
    openDoc,
    show: () => setOpen(true),
    close: () => {
      setOpen(false)
      if (docsHere) setDocAsk(undefined)
    },
  }
}
