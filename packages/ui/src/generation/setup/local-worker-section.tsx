/*
 * Shows the state of the local worker, then its install controls, and its models and token once it
 * is installed. One status feeds all of these, and the children get `reload` to ask for it again.
 * Nothing is drawn before the first status, and an unsupported PC gets only the reason.
 */
import type { EngineClient, LocalImageStatus } from '@pelmoria/contract'
import type { ReactNode } from 'react'
import { Notice } from '../../kit'
import { Group, NoRows, Rows } from '../../settings/parts'
import { sizeText } from './bytes'
import { HubToken } from './hub-token'
import { LocalInstall } from './local-install'
import { ModelRow } from './model-row'
import { LOCAL_COPY } from './texts'
import { useStatus } from './use-status'

/** Pictures made on this PC: the program that draws them, and its models. */
export const LocalWorkerSection = ({ client }: { client: EngineClient }) => {
  // Picks the status out of the engine's events. Events of other types give undefined, as they
  // carry no status for this section.
  const { status, reload } = useStatus(client, 'image.local.status', (event) =>
    event.type === 'image.local' ? event.status : undefined,
  )
  if (!status) return null
  if (!status.supported) {
    return (
      <Group title={LOCAL_COPY.title} lead={LOCAL_COPY.lead}>
        <NoRows>{status.reason}</NoRows>
      </Group>
    )
  }
  // The shared props of `LocalInstall` and `HubToken`.
  const parts = { client, status, reload }
  return (
    <>
      <Group title={LOCAL_COPY.title} lead={LOCAL_COPY.lead}>
        <Rows>
          {linesOf(status).map(([name, line]) => (
            <Line key={name} name={name} line={line} />
          ))}
        </Rows>
        {status.warnings.map((warning) => (
          <Notice key={warning} tone="waiting">
            {warning}
          </Notice>
        ))}
        {!status.uv && <Notice tone="failed">{LOCAL_COPY.noUv}</Notice>}
        <LocalInstall {...parts} />
      </Group>
      {status.installed && (
        <Group title={LOCAL_COPY.models}>
          <Rows>
            {status.models.map((model) => (
              <ModelRow key={model.id} m={model} token={status.token} client={client} reload={reload} />
            ))}
          </Rows>
          <Rows>
            <HubToken {...parts} />
          </Rows>
        </Group>
      )}
    </>
  )
}

/**
 * The fixed width of the name lines up the values of all rows.
 */
const Line = ({ name, line }: { name: string; line: ReactNode }) => (
  <li className="flex gap-4 px-4 py-2.5 text-sm">
    <span className="w-20 shrink-0 font-medium">{name}</span>
    <span className="min-w-0 text-muted-foreground wrap-anywhere">{line}</span>
  </li>
)

/**
 * Builds the rows in the order in which they are shown. Their names double as React keys, so no
 * two rows may have the same name.
 */
const linesOf = (status: LocalImageStatus): [name: string, line: string][] => {
  const { gpu, vramGb, device, installed, freeBytes, envBytes, root, worker } = status
  // With gpu 'A', vramGb 8 and device 'cpu' this reads 'A · 8GB · ' and the CPU text. Values that
  // are absent or zero drop out together with their separator.
  const about = [gpu, vramGb && `${vramGb}GB`, device && LOCAL_COPY.device[device]]
  const lines: [string, string][] = [[LOCAL_COPY.gpu, about.filter(Boolean).join(' · ')]]
  // The download size matters only before the install, so the worker row below takes over once it
  // is there.
  if (!installed) lines.push([LOCAL_COPY.size, LOCAL_COPY.sizeLine(sizeText(envBytes))])
  // Null means that the free space is unknown. The explicit test keeps 0 from being shown as '?'.
  lines.push([LOCAL_COPY.disk, freeBytes === null ? '?' : sizeText(freeBytes)], [LOCAL_COPY.where, root])
  if (installed) {
    // `installed.device` is the device of the install, read apart from `device` in the first row.
    const what = LOCAL_COPY.installed(LOCAL_COPY.device[installed.device], installed.torch)
    lines.push([LOCAL_COPY.workerLabel, `${what} · ${LOCAL_COPY.worker[worker]}`])
  }
  return lines
}
