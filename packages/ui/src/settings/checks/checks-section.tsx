/*
 * Lists the checks that are not automations, each with a button to run it now and a switch to
 * enable it. The data comes from useChecks, and each change is a client call whose promise is
 * handed to act. If one of the listed checks is a briefing, a last row sets the time for it. That
 * row keeps the typed text to itself and passes on complete times only.
 */
import { useState } from 'react'
import { checkLine } from '../../checks/check-line'
import { CHECKS_COPY } from '../../checks/texts'
import { useChecks } from '../../checks/use-checks'
import { Button, ClockIcon, fieldClass, leavesWindow, Notice, Switch } from '../../kit'
import { NoRows, Row, Rows, Section } from '../parts'
import type { SectionProps, SettingsSection } from '../settings-section'

/** The built-in checks. Automations have their own screen. */
const ChecksSection = ({ client }: SectionProps) => {
  const { view, error, act } = useChecks(client)
  // This is empty while the view is still loading as well, so the markup below also tests view
  // before it says that there are no checks.
  const shipped = view?.checks.filter(({ automation }) => !automation) ?? []
  return (
    <Section id={checksSection.id} title={CHECKS_COPY.title} lead={CHECKS_COPY.lead}>
      {view && shipped.length === 0 && <NoRows>{CHECKS_COPY.empty}</NoRows>}
      {view && shipped.length > 0 && (
        <Rows>
          {shipped.map((row) => (
            <Row
              key={row.id}
              name={row.title}
              note={checkLine(row)}
              actions={
                <>
                  <Button
                    disabled={row.running}
                    onClick={() => act(client.call('checks.runNow', { id: row.id }))}
                  >
                    {CHECKS_COPY.runNow}
                  </Button>
                  <Switch
                    aria-label={CHECKS_COPY.toggle(row.title)}
                    checked={row.enabled}
                    onChange={({ target }) =>
                      act(client.call('checks.toggle', { id: row.id, enabled: target.checked }))
                    }
                  />
                </>
              }
            />
          ))}
          {shipped.some(({ briefing }) => briefing) && (
            <BriefingTime
              stored={view.briefingAt}
              onSet={(at) => act(client.call('checks.setBriefingAt', { at }))}
            />
          )}
        </Rows>
      )}
      {error && <Notice tone="failed">{error}</Notice>}
    </Section>
  )
}

/**
 * Edits the briefing time, with the stored time coming from the parent and each complete entry
 * going out through onSet.
 */
const BriefingTime = ({ stored, onSet }: { stored: string; onSet: (at: string) => void }) => {
  // The typed time. It is shown while the field has the focus, so that a late answer does not overwrite it.
  const [typed, setTyped] = useState<string>()
  // Undefined means that nothing is being typed and the stored time is shown. An empty string is
  // different: it keeps the field blank. Leaving the field drops the typed time, except when the
  // focus is lost because the whole window is left.
  return (
    <Row
      name={CHECKS_COPY.briefingAt}
      actions={
        <input
          type="time"
          aria-label={CHECKS_COPY.briefingAt}
          value={typed ?? stored}
          onChange={({ target }) => {
            // A time field reports an empty string while the entry is incomplete. With 08:00
            // stored, clearing the hour shows a blank field and sends nothing. Typing 09 completes
            // it and sends 09:00.
            setTyped(target.value)
            if (target.value) onSet(target.value)
          }}
          onBlur={(event) => leavesWindow(event) || setTyped(undefined)}
          className={fieldClass('w-auto')}
        />
      }
    />
  )
}

/**
 * The title is used for the link as well as for the heading of the section.
 */
export const checksSection: SettingsSection = {
  id: 'checks',
  link: { label: CHECKS_COPY.title, icon: ClockIcon },
  body: ChecksSection,
}
