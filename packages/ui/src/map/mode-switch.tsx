import { Segments } from '../kit'
import { MAP } from './texts'

const MODES = [
  ['chat', MAP.chat],
  ['radar', MAP.title],
] as const

type Props = { on: 'chat' | 'radar'; onChat?: () => void; onRadar?: () => void }

/** Switches between the chat and the radar. */
export const ModeSwitch = ({ on, onChat, onRadar }: Props) => (
  <div className="shrink-0">
    <Segments
      label={MAP.switchLabel}
      options={MODES}
      chosen={on}
      onChoose={(mode) => (mode === 'chat' ? onChat : onRadar)?.()}
    />
  </div>
)
