import { createElement } from 'react'
import { lazyComponent } from '../kit'
import type { ScreenProps } from '../routes/screen'

const ownSettings = lazyComponent(async () => (await import('./settings-screen')).SettingsScreen)

/** Called when the pointer reaches the button that opens the settings. */
export const preloadSettings = ownSettings.preload

/** A PC's settings can only be changed at the PC itself. Other devices show only the settings of the connection. */
export const settingsScreen = (props: ScreenProps<'settings'>) =>
  props.remote
    ? props.remote.settings(props.layout === 'phone' ? props.onLeave : props.onChat)
    : createElement(ownSettings, props)
