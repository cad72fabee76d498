import { type ChangeEvent, type ComponentProps, type ReactNode, useRef } from 'react'
import { CameraIcon, IconButton, PaperclipIcon } from '../../kit'
import { UI } from '../../texts'

type Props = { onFiles: (files: File[]) => void }

/** The ways to files that need no dragging: the system's file picker, and a camera where one is at hand. */
export const AttachButtons = ({ onFiles }: Props) => (
  <>
    <Picker label={UI.attach} multiple onFiles={onFiles}>
      <PaperclipIcon size={18} />
    </Picker>
    <Picker
      label={UI.camera}
      accept="video/*"
      capture="environment"
      onFiles={onFiles}
      className="not-pointer-coarse:hidden"
    >
      <CameraIcon size={18} />
    </Picker>
  </>
)

type ControlProps = Props &
  Pick<ComponentProps<'input'>, 'accept' | 'capture' | 'multiple' | 'className'> & {
    label: string
    children: ReactNode
  }

const Picker = ({ label, onFiles, className, children, ...kind }: ControlProps) => {
  const input = useRef<HTMLInputElement>(null)
  const choose = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const files = [...(target.files ?? [])]
    target.value = '' // else the same file could not be chosen again
    onFiles(files)
  }
  return (
    <>
      <IconButton size="lg" label={label} className={className} onClick={() => input.current?.click()}>
        {children}
      </IconButton>
      <input ref={input} type="file" hidden onChange={choose} {...kind} />
    </>
  )
}
