import type { ComponentProps } from 'react'

type Props = ComponentProps<'input'> & { onFiles: (files: File[]) => void }

/** A hidden field. A click on it opens the system's file picker. */
export const FileInput = ({ onFiles, ...input }: Props) => (
  <input
    {...input}
    type="file"
    hidden
    onChange={({ target }) => {
      const files = [...(target.files ?? [])]
      target.value = '' // otherwise the same file could not be chosen again
      onFiles(files)
    }}
  />
)
