import { SELF_PICK_CHANNELS } from '@pelmoria/contract'
import { type Ipc, serve } from '../bridge/serve'
import { type AppWindow, type Rect, readRect, rounded } from '../platform'
import OWNER_EMAILS from './owner-emails.json'

const IMAGE_SIDE_MAX = 2000

interface SelfPickDeps {
  ipc: Ipc
  win(): AppWindow | null
  /** The address of the signed-in cloud account. */
  email(): string | null
  /** The accounts that may pick elements in the application's own window, in lower case. */
  owners?: readonly string[]
}

const readPageRect = (value: unknown): Rect | null => {
  const rect = readRect(value)
  return rect && rect.x >= 0 && rect.y >= 0 && rect.width >= 1 && rect.height >= 1 ? rect : null
}

const forbidden = (): never => {
  throw new Error('forbidden')
}

/**
 * Lets the application's owners (`owner-emails.json`) pick elements in its own window: serves a picture of the picked
 * area.
 */
export function registerSelfPick({ ipc, win, email, owners = OWNER_EMAILS }: SelfPickDeps): void {
  const isOwner = () => owners.some((owner) => owner === email()?.trim().toLowerCase())
  serve(
    ipc,
    SELF_PICK_CHANNELS,
    { from: win, refused: forbidden },
    {
      allowed: { refused: () => false, run: isOwner },
      async capture({ window }, value) {
        if (!isOwner()) forbidden()
        const rect = readPageRect(value)
        const picture = rect && (await window.capture({ clip: rounded(rect), longestSide: IMAGE_SIDE_MAX }))
        return picture?.length ? { mediaType: 'image/png' as const, data: picture.toString('base64') } : null
      },
    },
  )
}
