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
        // A phone's project chat has no other place for it.
        {...(phone && host.remote?.stale && { subtitle: host.remote.statusLine })}
        onBack={phone ? host.onLeave : undefined}
      />
    )
  }
  const header = phone && { centered: true, subtitle: host.remote?.statusLine }
  return <ChatScreen {...assistantChat(host, route)} {...main} {...header} draft={route.draft} />
}
