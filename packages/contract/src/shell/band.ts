import type { Channels } from './channels'

export const BAND_COPY = {
  acting: (app: string | null) =>
    app ? `AI가 ${app}을(를) 조작하는 중이에요` : 'AI가 이 PC를 조작하는 중이에요',
  stop: '멈추기',
  /** For the notification that replaces the band on systems that cannot show it. */
  clickToStop: '멈추려면 이 알림을 누르세요',
}

/**
 * The API of the band, a small window that is visible while the AI controls the desktop. Only its own page may call it.
 */
export interface ShellBand {
  /** The application that the AI controls; null until it is known. */
  app(): Promise<string | null>
  onApp(listener: (app: string | null) => void): () => void
  /** Interrupts the turn of the conversation that controls the desktop. */
  stop(): void
}

export const BAND_CHANNELS: Channels<ShellBand> = {
  app: ['request', 'band:get'],
  onApp: ['push', 'band:app'],
  stop: ['message', 'band:stop'],
}
