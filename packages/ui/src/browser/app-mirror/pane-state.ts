import type { MirrorElements } from '@pelmoria/contract'
import { APP_COPY } from './texts'

export interface PaneState {
  /** Whether the program that sends mouse input to windows is available. */
  input: boolean
  error: string
  pick: MirrorElements | 'reading' | null
  picked: boolean
}

export const FRESH_PANE: PaneState = { input: true, error: '', pick: null, picked: false }

export const statusLine = ({ input, error, pick, picked }: PaneState) => {
  if (error) return { text: error, tone: 'text-danger' }
  if (pick) return { text: pick === 'reading' ? APP_COPY.reading : APP_COPY.picking, tone: 'text-info' }
  if (picked) return { text: APP_COPY.picked, tone: 'text-info' }
  return { text: input ? APP_COPY.hint : APP_COPY.noInput, tone: 'text-muted-foreground' }
}
