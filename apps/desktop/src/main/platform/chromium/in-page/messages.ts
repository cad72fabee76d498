/** Messages from a page to the main process. */
export type FromPage =
  | { type: 'document' }
  | { type: 'state'; focused: boolean }
  | { type: 'used' }
  | { type: 'title'; title: string }
  | { type: 'leave'; url: string }
  | { type: 'message'; channel: string; args: unknown[] }
  | { type: 'request'; id: number; channel: string; args: unknown[] }
  | { type: 'path'; id: number }

/** Messages from the main process to a page. */
export type ToPage =
  | { type: 'push'; channel: string; args: unknown[] }
  | { type: 'answer'; id: number; result: unknown }
  | { type: 'failure'; id: number; message: string }

export type Tell = (message: FromPage) => void
