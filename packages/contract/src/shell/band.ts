import type { Channels } from './channels'

export const BAND_COPY = {
  acting: (app: string | null) =>
    app ? `AI가 ${app}을(를) 조작하는 중이에요` : 'AI가 이 PC를 조작하는 중이에요',
  stop: '멈추기',
  /** For the notification that stands in for the band. */
  clickToStop: '멈추려면 이 알림을 누르세요',
}

/** All that the page of the band can do. No other page gets an answer. */
export interface ShellBand {
  /** The application that is being operated; null until one is known. */
  app(): Promise<string | null>
  onApp(listener: (app: string | null) => void): () => void
  /** Interrupts the turn of the conversation that operates the desktop. */
  stop(): void
}

export const BAND_CHANNELS: Channels<ShellBand> = {
  app: ['request', 'band:get'],
  onApp: ['push', 'band:app'],
  stop: ['message', 'band:stop'],
}
