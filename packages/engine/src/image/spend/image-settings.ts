import { type Fields, fields, type ImageSettings, type MethodParams } from '@pelmoria/contract'
import type { Settings } from '../../core'

const SETTINGS_KEY = 'image.settings'
const CAP_MAX_USD = 10_000

const IMAGE_SETTINGS_DEFAULT: ImageSettings = {
  dailyCapUsd: 5,
  conversationCapUsd: 10,
  remote: { accept: true, autoUsd: 0 },
}

const COPY = {
  bounds: `한도는 $0–$${CAP_MAX_USD} 사이로 적어 주세요`,
  accept: 'accept must be true or false',
}

/** An amount rounded to cents, or the fallback if the value is no valid amount. */
const money = (value: unknown, fallback: number): number =>
  Number.isFinite(value) && (value as number) >= 0
    ? Math.min(CAP_MAX_USD, Math.round((value as number) * 100) / 100)
    : fallback

const merged = (base: ImageSettings, given: Fields): ImageSettings => {
  const { accept, autoUsd } = fields(given.remote)
  return {
    dailyCapUsd: money(given.dailyCapUsd, base.dailyCapUsd),
    conversationCapUsd: money(given.conversationCapUsd, base.conversationCapUsd),
    remote: {
      accept: typeof accept === 'boolean' ? accept : base.remote.accept,
      autoUsd: money(autoUsd, base.remote.autoUsd),
    },
  }
}

const isAmount = (value: unknown): boolean =>
  Number.isFinite(value) && (value as number) >= 0 && (value as number) <= CAP_MAX_USD

/** The spending limits of this PC, and whether the person's other PCs may run nodes here. */
export const readImageSettings = (settings: Settings): ImageSettings =>
  merged(IMAGE_SETTINGS_DEFAULT, fields(settings.getJson(SETTINGS_KEY)))

export const changeImageSettings = (
  settings: Settings,
  change?: MethodParams<'image.setSettings'>,
): ImageSettings => {
  const given = fields(change)
  const { accept, autoUsd } = fields(given.remote)
  const amounts = [given.dailyCapUsd, given.conversationCapUsd, autoUsd]
  if (!amounts.every((amount) => amount === undefined || isAmount(amount))) throw new Error(COPY.bounds)
  if (accept !== undefined && typeof accept !== 'boolean') throw new Error(COPY.accept)

  const changed = merged(readImageSettings(settings), given)
  settings.set(SETTINGS_KEY, JSON.stringify(changed))
  return changed
}
