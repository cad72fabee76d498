import path from 'node:path'
import { ASSETS_DIR, DESIGN_DIR, DESIGN_SYSTEM_DIR, THEMES_DIR } from '@pelmoria/contract'
import { linkOnTheWay } from '../core'
import { readBytes } from '../work-files'

const MAX_STYLESHEET_BYTES = 256 * 1024
const THEME_NAME = /^[\p{L}\p{N}_-]{1,40}$/u

export const designDir = (cwd: string): string => path.join(cwd, DESIGN_DIR)
export const designSystemDir = (cwd: string): string => path.join(cwd, DESIGN_SYSTEM_DIR)
export const themesDir = (cwd: string): string => path.join(designDir(cwd), THEMES_DIR)
export const picturesDir = (cwd: string): string => path.join(designDir(cwd), ASSETS_DIR)

/**
 * The text of a stylesheet, without a byte-order mark, which would break its first rule. Null if the file is missing,
 * too large or behind a link.
 */
export const readStylesheet = (cwd: string, file: string): string | null => {
  const found = linkOnTheWay(cwd, file) ? undefined : readBytes(file, MAX_STYLESHEET_BYTES)
  return found ? new TextDecoder().decode(found.bytes) : null
}

/** The project's design tokens: a stylesheet of custom properties. */
export const readTokens = (cwd: string): string | null =>
  readStylesheet(cwd, path.join(designSystemDir(cwd), 'tokens.css'))

const readTheme = (cwd: string, name: string): string | null =>
  THEME_NAME.test(name) ? readStylesheet(cwd, path.join(themesDir(cwd), `${name}.css`)) : null

/** Reads each theme once; for one listing or one frame operation. */
export const themeReader = (cwd: string): ((name: string) => string | null) => {
  const themes = new Map<string, string | null>()
  return (name) => {
    if (!themes.has(name)) themes.set(name, readTheme(cwd, name))
    return themes.get(name) ?? null
  }
}
