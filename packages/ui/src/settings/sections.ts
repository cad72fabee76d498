import { sessionsSection } from './sessions/sessions-section'
import type { SettingsSection } from './settings-section'

/** The cards of the settings, from top to bottom. */
export const SECTIONS: readonly SettingsSection[] = [sessionsSection]
