/*
 * Shows the version of the application and the state of its updates, with at most one button that
 * fits the state. The status comes from `useUpdateStatus`; the buttons only start something
 * through `shell`, and the outcome returns as a new status.
 */
import { useState } from 'react'
import { Button, DownloadIcon, Notice } from '../../kit'
import { DOWNLOAD_PAGE, UPDATE_COPY, useUpdateStatus } from '../../updates'
import { Section } from '../parts'
import type { SectionProps, SettingsSection } from '../settings-section'

const UpdateSection = ({ shell }: SectionProps) => {
  const status = useUpdateStatus(shell)
  // Covers the time of the call itself, so the button is disabled even while the status doesn't
  // say `checking`.
  const [checking, setChecking] = useState(false)
  if (!shell || !status) return null

  const { state, why } = status
  // The rejection is swallowed before the last line, so a failed check still enables the button
  // again.
  const check = async () => {
    setChecking(true)
    await shell.updates.check().catch(() => {}) // the status reports the failure
    setChecking(false)
  }
  // `ready` offers the restart, `off` the download page, and the other states a check, which stays
  // possible after an `error`. With `off` because of `dev` no button is left, and `empty:hidden`
  // removes the empty row.
  return (
    <Section id={updateSection.id} title={UPDATE_COPY.title} lead={UPDATE_COPY.version(status.version)}>
      <Notice role="status" aria-live="polite" tone={state === 'error' ? 'failed' : 'quiet'}>
        {UPDATE_COPY.line(status)}
      </Notice>
      <div className="flex empty:hidden">
        {state === 'ready' && (
          <Button variant="primary" size="lg" onClick={() => shell.updates.install()}>
            {UPDATE_COPY.restart}
          </Button>
        )}
        {state === 'off' && why !== 'dev' && (
          <Button variant="secondary" size="lg" onClick={() => shell.openExternal(DOWNLOAD_PAGE)}>
            {UPDATE_COPY.getInstaller}
          </Button>
        )}
        {state !== 'off' && state !== 'ready' && (
          <Button
            variant="secondary"
            size="lg"
            disabled={checking || state === 'checking' || state === 'downloading'}
            onClick={check}
          >
            {UPDATE_COPY.check}
          </Button>
        )}
      </div>
    </Section>
  )
}

export const updateSection: SettingsSection = {
  id: 'update',
  link: { label: UPDATE_COPY.title, icon: DownloadIcon },
  // Stricter than `atPc`: a `shell` without `updates` hides the card too, since the buttons call
  // `shell.updates`.
  isShown: ({ shell }) => shell?.updates !== undefined,
  body: UpdateSection,
}
