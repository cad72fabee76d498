import { bytesOf, type LocalModel } from './catalog'
import type { Installed } from './local-installer'
import type { InstallTarget } from './pick-target'
import { NOTE_COPY } from './texts'

/** Text for the list of models: strengths, where the model runs, and its price. */
export const modelNote = (
  model: LocalModel,
  { device, gpu }: Installed,
  /** What is known about this PC. Null before it was examined. */
  target: InstallTarget | null,
  ready: boolean,
): string => {
  const { note, vramGb, license } = model
  const found = target?.vramGb ?? 0
  const memory = found ? ` ${found}GB` : ''
  const where = {
    cuda: NOTE_COPY.cuda((gpu || target?.gpu || 'NVIDIA') + memory),
    mps: NOTE_COPY.mps(memory),
    cpu: NOTE_COPY.cpu,
  }
  const slow = device === 'cuda' && found > 0 && found < vramGb
  const gb = Math.round((bytesOf(model) / 2 ** 30) * 10) / 10
  return [
    note,
    where[device],
    ...(slow ? [NOTE_COPY.offloads(vramGb)] : []),
    ...(ready ? [] : [NOTE_COPY.download(gb)]),
    NOTE_COPY.license(license.name),
  ].join(' · ')
}
