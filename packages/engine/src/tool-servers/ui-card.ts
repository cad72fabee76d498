import type { UiCard } from '@pelmoria/contract'
import { cut, oneLine } from '../core'
import { UI_MCP_COPY } from './texts'

const TITLE_MAX = 80
export const UI_CARD_MAX_CHARS = 200_000
const MIN_HEIGHT = 80
const MAX_HEIGHT = 1600

/** The input of the tool that shows a card. */
interface ShowUiInput {
  title: string
  html: string
  css?: string
  js?: string
  height?: number
}

/** Returns the card for the chat, or a text with the reason why it cannot be shown. */
export const toUiCard = ({ title, html, css = '', js = '', height }: ShowUiInput): UiCard | string => {
  const line = cut(oneLine(title.trim()), TITLE_MAX)
  if (!line) return UI_MCP_COPY.noTitle
  if (!html.trim()) return UI_MCP_COPY.noHtml
  const size = html.length + css.length + js.length
  if (size > UI_CARD_MAX_CHARS) return UI_MCP_COPY.tooLarge(size, UI_CARD_MAX_CHARS)
  return {
    title: line,
    html,
    ...(css.trim() && { css }),
    ...(js.trim() && { js }),
    ...(Number.isFinite(height) && { height: startHeight(height as number) }),
  }
}

const startHeight = (height: number): number => Math.round(Math.min(Math.max(height, MIN_HEIGHT), MAX_HEIGHT))
