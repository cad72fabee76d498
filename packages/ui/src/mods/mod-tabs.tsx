import { openLinkInRail } from '../chat/markdown/open-link'
import type { TabBodyProps } from '../rail'
import { ModFrame } from './frame/mod-frame'
import { openInNewWindow } from './mod-host'
import { ModsManage } from './mods-manage'

export const ManageTab = ({ client, chat: { state, mods } }: TabBodyProps) =>
  state.key !== null && <ModsManage client={client} sessionKey={state.key} {...mods} onMods={mods.set} />

export const ModTab = ({ client, chat, tabId }: TabBodyProps) => {
  const { key } = chat.state
  const mod = chat.mods.mods.find(({ id }) => `mod:${id}` === tabId)
  if (key === null || !mod) return null
  return (
    <ModFrame
      client={client}
      sessionKey={key}
      mod={mod}
      onSend={chat.followUp}
      onOpenDoc={chat.docs.requestDoc}
      onOpenUrl={(url) => openLinkInRail(key, url) || openInNewWindow(url)}
    />
  )
}
