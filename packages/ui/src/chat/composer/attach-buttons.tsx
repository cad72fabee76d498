/*
 * Renders icon buttons that each open a file input and hand the chosen files to `onFiles`.
 * `AttachButtons` places two `FilePicker`s that differ in their input attributes; a class hides
 * the second one unless the pointer is coarse.
 */
import { type ComponentProps, type ReactNode, useRef } from 'react'
import { type ButtonProps, CameraIcon, FileInput, IconButton, PaperclipIcon } from '../../kit'
import { UI } from '../../texts'

type Props = { onFiles: (files: File[]) => void }

/** Buttons that attach files without dragging: the system's file picker, and on a touchscreen the camera. */
export const AttachButtons = (props: Props) => (
  <>
    <FilePicker label={UI.attach} multiple {...props}>
      <PaperclipIcon size={18} />
    </FilePicker>
    <FilePicker
      label={UI.camera}
      accept="video/*"
      capture="environment"
      {...props}
      className="not-pointer-coarse:hidden"
    >
      <CameraIcon size={18} />
    </FilePicker>
  </>
)

type ControlProps = Props &
  Pick<ComponentProps<'input'>, 'accept' | 'capture' | 'multiple'> &
  Pick<ButtonProps, 'size' | 'title' | 'disabled' | 'className'> & {
    label: string
    children: ReactNode
  }

/**
 * Props that are not named here go to the button, so a caller can override its size but not its
 * click handler.
 */
export const FilePicker = ({ accept, capture, multiple, onFiles, ...button }: ControlProps) => {
  const input = useRef<HTMLInputElement>(null)
  return (
    <>
      <IconButton size="lg" {...button} onClick={() => input.current?.click()} />
      <FileInput ref={input} {...{ accept, capture, multiple, onFiles }} />
    </>
  )
}
