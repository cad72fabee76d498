import type { DesktopShell } from '@pelmoria/contract'
import { useState } from 'react'
import { useLatest } from '../client/use-latest'
import { IconButton, lazyComponent, PointerIcon } from '../kit'
import { SELF_PICK_COPY } from './texts'

const SelfPick = lazyComponent(() => import('./self-pick').then(({ SelfPick }) => SelfPick))

/** Lets the person pick an element of the application's own window. Only visible for accounts that the shell allows. */
export const SelfPickButton = ({ shell, sessionKey }: { shell: DesktopShell; sessionKey: string }) => {
  const allowed = useLatest(shell.selfPick.allowed) === true
  const [picking, setPicking] = useState(false)

  if (!allowed) return null
  return (
    <>
      <IconButton label={SELF_PICK_COPY.button} aria-pressed={picking} onClick={() => setPicking(!picking)}>
        <PointerIcon size={17} />
      </IconButton>
      {picking && <SelfPick shell={shell} sessionKey={sessionKey} onDone={() => setPicking(false)} />}
    </>
  )
}
