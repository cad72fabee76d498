import { EmptyState, surfaceClass } from '../../kit'
import type { ScreenProps } from '../../routes/screen'
import { ROOM } from '../texts'
import { RoomScreen } from './room-screen'

export const RoomRouteScreen = ({
  rooms,
  me,
  route,
  client,
  shell,
  layout,
  onLeave,
}: ScreenProps<'room'>) => {
  if (!rooms || me === undefined) return null
  if (me === null) return <EmptyState className={surfaceClass('flex-1')}>{ROOM.signedOut}</EmptyState>
  return (
    <RoomScreen
      key={me}
      rooms={rooms}
      room={route.room}
      me={me}
      engine={client}
      shell={shell}
      onLeft={onLeave}
      // A phone's keyboard would cover the messages.
      focused={layout !== 'phone'}
    />
  )
}
