import { ChatScreen } from '../chat'
import { ModeSwitch } from '../map/mode-switch'
import type { ScreenProps } from '../routes/screen'
import { assistantChat, projectChat, toolButtons } from './chats'

/** The main conversation. One component serves every chat route, so that the side panels stay mounted between them. */
export const MainChat = ({ route, projects, beside, ...host }: ScreenProps<'zun' | 'session'>) => {
  const phone = host.layout === 'phone'
  const main = {
    beside,
    lead: <ModeSwitch on="chat" onRadar={() => host.onRoute({ kind: 'map' })} />,
    toolButtons: host.layout === 'wide' ? undefined : toolButtons(host.client),
    ...(phone && { lead: undefined, rail: undefined, beside: undefined }),
  }
  if (route.kind === 'session') {
    const project = projects.find(({ id }) => id === route.projectId)
    return (
      <ChatScreen
        {...projectChat(host, route, project)}
        {...main}
        // In a phone's project chat, only the subtitle has room for the connection status.
        {...(phone && host.remote?.stale && { subtitle: host.remote.statusLine })}
        onBack={phone ? host.onLeave : undefined}
      />
    )
  }
  const header = phone && { centered: true, subtitle: host.remote?.statusLine }
  return <ChatScreen {...assistantChat(host, route)} {...main} {...header} draft={route.draft} />
}
