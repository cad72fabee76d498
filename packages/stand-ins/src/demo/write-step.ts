import path from 'node:path'
import type { Step } from './demo-part'

/** A step that writes a file in the conversation's folder. */
export const writeStep =
  (file: string, content: string): Step =>
  ({ cwd }) => ({ tool: 'Write', input: { file_path: path.join(cwd, file), content } })
