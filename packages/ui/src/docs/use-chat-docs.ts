import type { EngineClient } from '@pelmoria/contract'
import { useCallback, useState } from 'react'
import { type DocPick, newestDoc, useDocs } from './use-docs'

export type ChatDocs = ReturnType<typeof useChatDocs>

/** The documents of a chat: the request to show one, and with `docsHere` the dialog that stands in for the rail. */
export const useChatDocs = (client: EngineClient, sessionKey: string | null, docsHere: boolean) => {
  const list = useDocs(client, docsHere ? sessionKey : null)
  const [docAsk, setDocAsk] = useState<DocPick>()
  const [open, setOpen] = useState(false)
  const [seen, setSeen] = useState<number>()
  const newest = newestDoc(list.docs)?.updatedAt ?? 0
  if (list.loaded && (seen === undefined || open) && seen !== newest) setSeen(newest)

  const askDoc = useCallback((name: string) => setDocAsk((last) => ({ name, n: (last?.n ?? 0) + 1 })), [])
  const openDoc = useCallback(
    (name: string) => {
      askDoc(name)
      if (docsHere) setOpen(true)
    },
    [askDoc, docsHere],
  )
  return {
    list,
    open,
    /** A document was written since the dialog was last open. */
    fresh: seen !== undefined && newest > seen,
    docAsk,
    /** For the rail's tools: shows the document in the rail. */
    askDoc,
    /** For what stands in the chat: shows the document wherever documents are shown. */
    openDoc,
    show: () => setOpen(true),
    close: () => {
      setOpen(false)
      if (docsHere) setDocAsk(undefined)
    },
  }
}
