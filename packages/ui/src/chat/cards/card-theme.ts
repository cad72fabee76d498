import { pageVariables } from './page-variables'

const VARIABLES = [
  ['--fg', '--color-foreground', '#0a0a0a'],
  ['--muted', '--color-muted-foreground', '#525252'],
  ['--border', '--color-border', '#e5e5e5'],
  ['--accent', '--color-info', '#1d4ed8'],
  ['--bg', '--color-background', '#ffffff'],
  ['--surface', '--color-muted', '#f5f5f5'],
  ['--font', '--font-sans', "'Noto Sans KR', system-ui, sans-serif"],
] as const

export type CardTheme = Record<(typeof VARIABLES)[number][0], string>

/** The colours and the font of this page, as they are now. */
export const cardTheme = (): CardTheme => pageVariables(VARIABLES)
