import { type ComponentProps, useState } from 'react'
import { lazyComponent, MessageIcon } from '../../kit'
import { type SignIn, SignInOffer, useSignIn } from '../list/sign-in'
import { ROOM } from '../texts'
import { ChatFrame } from './chat-frame'

const TeamChat = lazyComponent(async () => (await import('./team-chat')).TeamChat)

type Props = Omit<ComponentProps<typeof TeamChat>, 'me' | 'open' | 'setOpen'> & {
  /** Null when signed out. */
  me: string | null
  /** Null on the screen of another PC. */
  onSignIn: SignIn | null
}

/** Opens the team rooms from every screen. */
export const FloatingChat = ({ me, onSignIn, ...chat }: Props) => {
  const [open, setOpen] = useState(false)
  if (me) return <TeamChat key={me} {...chat} me={me} open={open} setOpen={setOpen} />
  return onSignIn && <SignedOutChat open={open} setOpen={setOpen} onSignIn={onSignIn} />
}

type SignedOutProps = { open: boolean; setOpen: (open: boolean) => void; onSignIn: SignIn }

const SignedOutChat = ({ onSignIn, ...frame }: SignedOutProps) => {
  const signIn = useSignIn(onSignIn)
  return (
    <ChatFrame {...frame}>
      <div className="flex flex-col items-center gap-3 px-6 py-8 text-center">
        <MessageIcon size={28} className="text-muted-foreground" />
        <h2 className="-mb-2 text-lg font-semibold">{ROOM.teamChat}</h2>
        <SignInOffer {...signIn} whileBusy={ROOM.finishSignIn} />
      </div>
    </ChatFrame>
  )
}
