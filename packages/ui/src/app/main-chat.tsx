import { ChatScreen } from '../chat'
import type { ScreenProps } from '../routes/screen'
import { assistantChat, projectChat } from './chats'

/** The main conversation. One component serves every chat route, so that the side panels stay mounted between them. */
export const MainChat = ({ route, projects, beside, ...host }: ScreenProps<'zun' | 'home' | 'session'>) => {
  if (route.kind === 'session') {
    const project = projects.find(({ id }) => id === route.projectId)
    return <ChatScreen {...projectChat(host, route, project)} beside={beside} />
  }
  const draft = route.kind === 'zun' ? route.draft : undefined
  return <ChatScreen {...assistantChat(host)} draft={draft} beside={beside} />
}
