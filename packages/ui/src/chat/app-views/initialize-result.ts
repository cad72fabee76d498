/*
 * Builds the description of the host that a view gets at its start. Theme, language, time zone and
 * platform are read at the time of the call, so an earlier result does not follow later changes.
 * Only the inline mode sets a maximum height.
 */
import type { AppCard } from '@pelmoria/contract'
import { pageVariables } from '../cards/page-variables'

const PROTOCOL_VERSION = '2026-01-26'
/** The maximum height of a view within the conversation. */
export const MAX_H = 640
const PHONE_WIDTH = 767

export type DisplayMode = 'inline' | 'fullscreen'

const VARIABLES = [
  ['--color-background-primary', '--color-background', '#ffffff'],
  ['--color-background-secondary', '--color-muted', '#f2f2f4'],
  ['--color-text-primary', '--color-foreground', '#0a0a0a'],
  ['--color-text-secondary', '--color-muted-foreground', '#525252'],
  ['--color-border-primary', '--color-border', '#e5e5e5'],
  ['--font-sans', '--font-sans', 'system-ui, sans-serif'],
] as const

/**
 * A theme set on the root element wins over the system setting, which counts only when the
 * attribute is absent. Any value other than "dark" means light.
 */
const isDark = () => {
  const { theme } = document.documentElement.dataset
  return theme === undefined ? matchMedia('(prefers-color-scheme: dark)').matches : theme === 'dark'
}

/**
 * The width is checked first: at 767 pixels even a desktop window is "mobile". From 768 on, the
 * protocol decides, so a page from `file:` is "desktop".
 */
const platform = () => {
  if (innerWidth <= PHONE_WIDTH) return 'mobile'
  return /^https?:$/.test(location.protocol) ? 'web' : 'desktop'
}

/** The result of "ui/initialize": our capabilities, and the theme, size, language and time zone for the view. */
export const initializeResult = ({ tool }: AppCard, displayMode: DisplayMode) => ({
  protocolVersion: PROTOCOL_VERSION,
  hostInfo: { name: 'pelmoria', version: '1.0.0' },
  hostCapabilities: { openLinks: {}, serverTools: {}, serverResources: {}, logging: {} },
  hostContext: {
    toolInfo: { tool: { name: tool, inputSchema: { type: 'object' } } },
    theme: isDark() ? 'dark' : 'light',
    styles: { variables: pageVariables(VARIABLES) },
    displayMode,
    availableDisplayModes: ['inline', 'fullscreen'],
    containerDimensions: displayMode === 'inline' ? { maxHeight: MAX_H } : {},
    locale: document.documentElement.lang || 'ko-KR',
    timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone,
    platform: platform(),
  },
})
