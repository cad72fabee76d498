import type { EngineClient } from '@pelmoria/contract'
import type { ReactNode } from 'react'
import type { TabBodyProps } from '../rail'
import { DocView } from './doc-view'
import { type DocPick, useDocs } from './use-docs'

interface Props {
  client: EngineClient
  sessionKey: string
  actions?: ReactNode
  pick?: DocPick
}

export const DocTab = ({ client, sessionKey, actions, pick }: Props) => {
  const { reload, ...list } = useDocs(client, sessionKey)
  return (
    <DocView
      client={client}
      sessionKey={sessionKey}
      {...list}
      pick={pick}
      onSaved={reload}
      actions={actions}
    />
  )
}

export const DocTabBody = ({ client, chat: { state, docs }, actions }: TabBodyProps) =>
  state.key !== null && (
    <DocTab key={state.key} client={client} sessionKey={state.key} actions={actions} pick={docs.docAsk} />
  )
