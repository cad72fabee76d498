import { createElement } from 'react'
import { lazyComponent } from '../kit'
import type { ScreenProps } from '../routes/screen'

const ownSettings = lazyComponent(async () => (await import('./settings-screen')).SettingsScreen)

/** A PC is set up at the PC itself. From elsewhere there are only the settings of the connection. */
export const settingsScreen = (props: ScreenProps<'settings'>) =>
  props.remote ? props.remote.settings(props.onLeave) : createElement(ownSettings, props)
