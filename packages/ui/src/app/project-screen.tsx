import type { ChatMessage } from '@pelmoria/contract'
import { ChatScreen } from '../chat'
import { Rail } from '../rail'
import type { ScreenProps } from '../routes/screen'
import { UI } from '../texts'
import { RAIL_TABS } from './rail-tabs'
import { APP_COPY } from './texts'

/** Names a conversation by what the person said first. */
const firstWords = (messages: readonly ChatMessage[]): string => {
  const { text = '' } = messages.find(({ role }) => role === 'user') ?? {}
  return text.trim().replace(/\s+/g, ' ').slice(0, 30)
}

/** One conversation of a project. */
export const ProjectScreen = ({ client, shell, route, onRoute, projects }: ScreenProps<'session'>) => {
  const project = projects.find(({ id }) => id === route.projectId)
  return (
    <ChatScreen
      client={client}
      target={{ kind: 'session', key: route.key }}
      projectId={route.projectId}
      canRun={shell !== undefined}
      folder={project?.dir}
      pathOf={shell?.pathForFile}
      title={project?.name ?? ''}
      subtitle={project?.dir}
      placeholder={UI.projectPlaceholder(project?.name || APP_COPY.thisProject)}
      onOpenSession={(key, projectId = route.projectId) => onRoute({ kind: 'session', key, projectId })}
      rail={(chat) => (
        <Rail
          tabs={RAIL_TABS}
          client={client}
          shell={shell}
          chat={chat}
          project={project}
          openSubagent={(id) => {
            const parentTitle = firstWords(chat.state.messages) || project?.name || ''
            onRoute({ kind: 'subagent', key: route.key, projectId: route.projectId, id, parentTitle })
          }}
        />
      )}
    />
  )
}
