import type { Room } from '@pelmoria/contract'
import type { RoomsApi } from '../client/rooms-api'
import { unreadLive } from '../state/unread'
import { useLiveRooms } from '../state/use-live'
import { useRoomList } from '../state/use-reloading'
import { ROOM } from '../texts'
import { ListHeading } from './room-row'
import { RoomRows } from './room-rows'
import { type SignIn, SignInOffer, useSignIn } from './sign-in'

type Props = {
  rooms: RoomsApi
  /** Null when signed out, undefined until that is known. */
  me: string | null | undefined
  current: string | null
  onOpen: (room: Room) => void
  onSignIn: SignIn | null
}

/** The team rooms in a phone's list. */
export const RoomList = ({ me, onSignIn, ...list }: Props) => {
  const signIn = useSignIn(onSignIn)
  return (
    <section aria-label={ROOM.section} className="mt-2 px-2">
      {me === null ? (
        <>
          <ListHeading>{ROOM.section}</ListHeading>
          <div className="flex flex-col items-start gap-2 px-3">
            <SignInOffer {...signIn} whileBusy={ROOM.signingIn} />
          </div>
        </>
      ) : (
        <OwnRooms key={me} {...list} />
      )}
    </section>
  )
}

const OwnRooms = (props: Omit<Props, 'me' | 'onSignIn'>) => {
  const { value, reload } = useRoomList(props.rooms)
  const liveRooms = useLiveRooms(props.rooms)
  const unread = liveRooms ? unreadLive(liveRooms).unread : undefined
  return <RoomRows {...props} heading={ROOM.section} list={value} unread={unread} onAdded={reload} />
}
