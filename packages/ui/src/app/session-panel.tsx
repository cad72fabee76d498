import type { ProjectView } from '@pelmoria/contract'
import { ChatScreen, type ChatScreenProps } from '../chat'
import type { Panel } from '../routes/panel'
import { projectPlaceholder } from './chats'
import { useProject } from './use-projects'

type Props = Pick<ChatScreenProps, 'client' | 'canRun' | 'pathOf' | 'onOpenAccounts'> & {
  panel: Extract<Panel, { kind: 'session' }>
  onClose: () => void
  rail: (project?: ProjectView) => ChatScreenProps['rail']
}

/** A project's conversation as a side panel. */
export const SessionPanel = ({ panel, rail, ...chat }: Props) => {
  const project = useProject(chat.client, panel.projectId) ?? undefined
  return (
    <ChatScreen
      {...chat}
      target={{ kind: 'session', key: panel.key }}
      projectId={panel.projectId}
      title={panel.project}
      subtitle={panel.title}
      placeholder={projectPlaceholder(panel.project)}
      folder={project?.dir}
      rail={rail(project)}
    />
  )
}
