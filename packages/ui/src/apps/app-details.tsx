import type { AppId, EngineClient } from '@pelmoria/contract'
import type { ComponentType } from 'react'
import {
  AudioLinesIcon,
  ContactCardIcon,
  ImageIcon,
  LayersIcon,
  lazyComponent,
  MonitorIcon,
  PlayIcon,
  ReceiptIcon,
} from '../kit'
import { APPS_UI } from './texts'

/** What an app's card shows besides the engine's data. */
interface AppDetails {
  icon: ComponentType<{ size?: number }>
  /** Says what stays after removal, where the general text does not fit. */
  removeKeeps?: string
  /** Shown in the card while the app is installed. Use a `lazyComponent` for more than a note. */
  setup?: ComponentType<{ client: EngineClient }>
}

const note = (text: string) => () => <p className="text-sm text-muted-foreground">{text}</p>

export const APP_DETAILS: Record<AppId, AppDetails> = {
  image: {
    icon: ImageIcon,
    setup: lazyComponent(async () => (await import('../generation/setup/app-setup')).ImageSetup),
  },
  video: {
    icon: PlayIcon,
    setup: lazyComponent(async () => (await import('../generation/setup/app-setup')).VideoSetup),
  },
  tax: { icon: ReceiptIcon, setup: note(APPS_UI.taxSetup) },
  dispatch: {
    icon: MonitorIcon,
    removeKeeps: APPS_UI.removeKeepsDispatch,
    setup: note(APPS_UI.dispatchSetup),
  },
  cards: {
    icon: ContactCardIcon,
    setup: lazyComponent(async () => (await import('../business-cards/cards-setup')).CardsSetup),
  },
  slides: { icon: LayersIcon },
  meeting: { icon: AudioLinesIcon },
}
