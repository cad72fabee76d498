import { useChange } from '../../client/use-change'
import { CodeModeIcon } from '../../kit'
import { type ControlProps, reasonOf } from '../control-props'
import { codeModeLook } from './code-mode-look'
import { ModeButton, ModeMark } from './mode-button'
import { NEXT } from './next-setting'
import { CODE_MODE_UI } from './texts'

const MARKS = {
  mark: '',
  judging: 'animate-pulse motion-reduce:animate-none',
  refused: 'relative opacity-50 after:absolute after:h-0.5 after:w-6 after:rotate-45 after:bg-current',
}

/** Whether the AI bundles its tools into code. Chosen before the conversation begins, shown afterwards. */
export const CodeModeToggle = ({ client, view, onProblem }: ControlProps) => {
  const { busy, change } = useChange(onProblem, (error) => reasonOf(error, CODE_MODE_UI.failed))
  const look = codeModeLook(view)
  if (!look) return null
  const { key } = view
  const { label, hint, auto, lit } = look
  const shown = { icon: CodeModeIcon, label, hint, auto, lit }
  switch (look.kind) {
    case 'setting': {
      const setting = NEXT[look.setting]
      return (
        <ModeButton
          {...shown}
          aria-disabled={busy}
          onClick={() => change(() => client.call('session.setCodeSetting', { key, setting }))}
        />
      )
    }
    case 'switch':
      return (
        <ModeButton
          {...shown}
          role="switch"
          aria-checked={look.on}
          aria-disabled={busy}
          onClick={() => change(() => client.call('session.setCodeMode', { key, on: !look.on }))}
        />
      )
    default:
      return <ModeMark {...shown} className={MARKS[look.kind]} />
  }
}
