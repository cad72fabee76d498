import type { ModeSetting, SessionView } from '@pelmoria/contract'
import { lacks } from '../lacks'
import { CODE_MODE_UI } from './texts'

interface Look {
  label: string
  hint: string
  auto?: boolean
  lit?: boolean
}

/** The code mode's control: a setting to choose, or the mode that resulted. Null if there is nothing to show. */
type CodeModeLook =
  | (Look & { kind: 'setting'; setting: ModeSetting })
  | (Look & { kind: 'switch'; on: boolean })
  | (Look & { kind: 'mark' | 'judging' | 'refused' })

export const codeModeLook = (view: SessionView): CodeModeLook | null => {
  const { codeMode, codeSetting: setting } = view
  if (!codeMode || lacks(view, 'codeMode')) return null
  const { on, locked, active, blocked, auto: why } = codeMode
  const auto = setting === 'auto'
  const named = (state: string) => `${CODE_MODE_UI.mode}: ${state}`

  if (auto && why === 'judging') {
    return { kind: 'judging', auto, label: named(CODE_MODE_UI.isJudging), hint: CODE_MODE_UI.judging }
  }
  if (auto && locked && !on) {
    const hint = CODE_MODE_UI.autoOff[why && why !== 'judging' ? why : 'unknown']
    return { kind: 'mark', auto, label: named(CODE_MODE_UI.isAutoOff), hint }
  }
  if (!on && (locked || blocked !== null)) return null
  if (locked) {
    const refused = active === false
    const state = refused ? CODE_MODE_UI.refused : active ? CODE_MODE_UI.running : CODE_MODE_UI.checking
    return {
      kind: refused ? 'refused' : 'mark',
      auto,
      lit: !refused,
      label: named(auto ? CODE_MODE_UI.isAutoOn(state) : state),
      hint: auto ? `${CODE_MODE_UI.autoOn}\n${state}` : state,
    }
  }
  if (!setting) {
    return {
      kind: 'switch',
      on,
      lit: on,
      label: CODE_MODE_UI.mode,
      hint: on ? CODE_MODE_UI.on : CODE_MODE_UI.off,
    }
  }
  return {
    kind: 'setting',
    setting,
    auto,
    lit: setting === 'on',
    label: named(CODE_MODE_UI.setting[setting]),
    hint: { off: CODE_MODE_UI.offNext, auto: CODE_MODE_UI.autoNext, on: CODE_MODE_UI.onNext }[setting],
  }
}
