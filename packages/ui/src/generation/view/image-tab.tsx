/*
 * Loads a conversation's work and hands it to ImageView. The key combines client and session
 * because ImageView creates its GraphDesk only once per mount; without the remount, a desk would
 * stay bound to the previous conversation.
 */
import type { DesktopShell, EngineClient } from '@pelmoria/contract'
import type { ReactNode } from 'react'
import { draftKeyOf } from '../../unsaved'
import { useImage } from '../list/use-image'
import { ImageView } from './image-view'
import type { Mode } from './make-view'
import type { App } from './shown-work'

interface Props {
  client: EngineClient
  shell?: DesktopShell
  sessionKey: string
  app?: App
  mode?: Mode
  actions?: ReactNode
}

/** The generation graphs of a conversation. Another conversation remounts it. */
export const ImageTab = (props: Props) => (
  <ConversationGraphs key={draftKeyOf(props.client, props.sessionKey)} {...props} />
)

/**
 * A host that passes neither app nor mode gets the editable image tab.
 */
const ConversationGraphs = ({ app = 'image', mode = 'full', ...host }: Props) => {
  const work = useImage(host.client, host.sessionKey)
  return <ImageView {...host} work={work} app={app} mode={mode} />
}
