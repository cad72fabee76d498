import { useState } from 'react'
import { useChange } from '../../client/use-change'
import { Button, Notice } from '../../kit'
import { ROOM } from '../texts'

/** Settles when the sign-in has ended, successful or not. */
export type SignIn = () => Promise<unknown>

export const useSignIn = (onSignIn: SignIn | null) => {
  const [error, setError] = useState<string | null>(null)
  const { busy, change } = useChange(setError)
  return { busy, error, start: onSignIn && (() => change(onSignIn)) }
}

type Props = ReturnType<typeof useSignIn> & { whileBusy: string }

/** Says that rooms need a sign-in, and offers it where this page can start one. */
export const SignInOffer = ({ busy, error, start, whileBusy }: Props) => (
  <>
    <p className="text-sm text-muted-foreground">{busy ? whileBusy : ROOM.signedOut}</p>
    {start && (
      <Button variant="primary" size="lg" disabled={busy} onClick={start}>
        {ROOM.signIn}
      </Button>
    )}
    {error && <Notice tone="failed">{error}</Notice>}
  </>
)
