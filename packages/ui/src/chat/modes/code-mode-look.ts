import type { ModeSetting, SessionView } from '@pelmoria/contract'
import { UI } from '../../texts'
import { lacks } from '../lacks'

const TEXTS = UI.codeMode

interface Look {
  label: string
  hint: string
  auto?: boolean
  lit?: boolean
}

/** What the code mode shows: a choice, or what has come of it; nothing where there is nothing to tell. */
export type CodeModeLook =
  | (Look & { kind: 'setting'; setting: ModeSetting })
  | (Look & { kind: 'switch'; on: boolean })
  | (Look & { kind: 'mark' | 'judging' | 'refused' })

export const codeModeLook = (view: SessionView): CodeModeLook | null => {
  const { codeMode, codeSetting: setting } = view
  if (!codeMode || lacks(view, 'codeMode')) return null
  const { on, locked, active, blocked, auto: why } = codeMode
  const auto = setting === 'auto'
  const named = (state: string) => `${TEXTS.mode}: ${state}`

  if (auto && why === 'judging') {
    return { kind: 'judging', auto, label: named(TEXTS.isJudging), hint: TEXTS.judging }
  }
  if (auto && locked && !on) {
    const hint = TEXTS.autoOff[why && why !== 'judging' ? why : 'unknown']
    return { kind: 'mark', auto, label: named(TEXTS.isAutoOff), hint }
  }
  if (!on && (locked || blocked !== null)) return null
  if (locked) {
    const refused = active === false
    const state = refused ? TEXTS.refused : active ? TEXTS.running : TEXTS.checking
    return {
      kind: refused ? 'refused' : 'mark',
      auto,
      lit: !refused,
      label: named(auto ? TEXTS.isAutoOn(state) : state),
      hint: auto ? `${TEXTS.autoOn}\n${state}` : state,
    }
  }
  if (!setting) {
    return { kind: 'switch', on, lit: on, label: TEXTS.mode, hint: on ? TEXTS.on : TEXTS.off }
  }
  return {
    kind: 'setting',
    setting,
    auto,
    lit: setting === 'on',
    label: named(TEXTS.setting[setting]),
    hint: { off: TEXTS.offNext, auto: TEXTS.autoNext, on: TEXTS.onNext }[setting],
  }
}
