import { lazyComponent } from '../kit'

export const settingsScreen = lazyComponent(async () => (await import('./settings-screen')).SettingsScreen)
