/*
 * Connects the sub-agent screen to the routes: the route's fields become props, and going back
 * opens the session route with the same key.
 */
import type { ScreenProps } from '../../routes/screen'
import { SubagentScreen } from './subagent-screen'

/** One sub-agent of a conversation. */
export const SubagentRouteScreen = ({ client, route, onRoute }: ScreenProps<'subagent'>) => {
  const { key, projectId, id, parentTitle } = route
  return (
    <SubagentScreen
      client={client}
      sessionKey={key}
      id={id}
      parentTitle={parentTitle}
      onBack={() => onRoute({ kind: 'session', key, projectId })}
    />
  )
}
