import { ChatScreen } from '../chat'
import { Rail } from '../rail'
import { UI } from '../texts'
import type { ScreenProps } from './screen'

/** One conversation of a project. */
export const ProjectScreen = ({ client, shell, route, projects }: ScreenProps<'session'>) => {
  const project = projects.find(({ id }) => id === route.projectId)
  return (
    <ChatScreen
      key={route.key}
      client={client}
      target={{ kind: 'session', key: route.key }}
      projectId={route.projectId}
      canRun={shell !== undefined}
      folder={project?.dir}
      pathOf={shell?.pathForFile}
      title={project?.name ?? ''}
      subtitle={project?.dir}
      placeholder={UI.projectPlaceholder(project?.name || UI.thisProject)}
      rail={(chat) => <Rail client={client} shell={shell} chat={chat} />}
    />
  )
}
