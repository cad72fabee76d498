import type { ModeSetting } from '@pelmoria/contract'

/** What a press on a mode's button leads to. */
export const NEXT = { off: 'auto', auto: 'on', on: 'off' } as const satisfies Record<ModeSetting, ModeSetting>
