import { EyeIcon, EyeOffIcon, tooltip } from '../kit'
import { OFFICE } from '../office'
import { RowTool } from './row'

type Props = { name: string; hidden: boolean; onHide: (hidden: boolean) => void }

/** Hides a project from teammates, or shows it to them again. */
export const HideButton = ({ name, hidden, onHide }: Props) => {
  const action = hidden ? OFFICE.showProject : OFFICE.hideProject
  return (
    <RowTool
      label={`${name} ${action}`}
      {...tooltip(action)}
      data-shown={hidden || undefined}
      onClick={() => onHide(!hidden)}
    >
      {hidden ? <EyeOffIcon size={14} /> : <EyeIcon size={14} />}
    </RowTool>
  )
}
