import { useEffect, useEffectEvent, useState } from 'react'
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
  onRoomCovered,
}: ScreenProps<'room'>) => {
  // If another person signs in, leave the room: they may be no member, and would still see its name.
  const [opener, setOpener] = useState(me)
  if (!opener && me) setOpener(me)
  const isOtherPerson = Boolean(opener && me && opener !== me)
  const leave = useEffectEvent(onLeave)
  useEffect(() => {
    if (isOtherPerson) leave()
  }, [isOtherPerson])

  if (!rooms || me === undefined || isOtherPerson) return null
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
      onCovered={onRoomCovered}
      // On a phone the keyboard would cover the messages.
      focused={layout !== 'phone'}
    />
  )
}
