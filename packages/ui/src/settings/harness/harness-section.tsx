/*
 * Draws the harness settings from one `useHarness` result, which it passes down so that the rows,
 * the consent prompt and the notice share one busy state, one pending consent and one message. The
 * install buttons only set `consent`; that opens the inline prompt, and agreeing there calls
 * `harness.install`. The project list joins the section once the status holds at least one graph.
 */
import type { HarnessStatus } from '@pelmoria/contract'
import { Button, InlineConfirm, Notice, Switch, WrenchIcon } from '../../kit'
import { Row, Rows, Section, SwitchRow } from '../parts'
import type { SectionProps, SettingsSection } from '../settings-section'
import { ProjectList } from './project-list'
import { harnessLine } from './status-lines'
import { HARNESS_COPY as COPY } from './texts'
import { ToolList } from './tool-list'
import { type Harness, useHarness } from './use-harness'

/** The plug-in that Claude conversations load, the programs that agents use, and each project's code graph and lessons. */
const HarnessSection = ({ client, shell, projects }: SectionProps) => {
  const harness = useHarness(client)
  const { status, consent, note } = harness
  // Without a status the whole section stays out of the page, so the parts below can read `status`
  // without checking it.
  if (!status) return null
  return (
    <Section id={harnessSection.id} title={COPY.title}>
      <PlugIn status={status} harness={harness} />
      <ToolList status={status} harness={harness} atPc={shell !== undefined} />
      {consent && (
        <InlineConfirm
          key={consent}
          label={COPY.consent}
          confirmLabel={COPY.agree}
          busy={!!harness.busy}
          onAgree={() => harness.install(consent)}
          onCancel={() => harness.setConsent(undefined)}
        >
          {consent === 'graphify' ? COPY.graphifyConsent : COPY.terminalConsent}
        </InlineConfirm>
      )}
      {note && <Notice {...note} />}
      {status.graphs.length > 0 && (
        <ProjectList client={client} shell={shell} projects={projects} status={status} harness={harness} />
      )}
    </Section>
  )
}

type Props = { status: HarnessStatus; harness: Harness }

/**
 * The terminal button waits for consent, while the switch acts at once. A null `dir`, meaning the
 * harness files were not found, disables both. Recording experience depends on `enabled` instead,
 * so it cannot be changed while the plug-in is off.
 */
const PlugIn = ({ status, harness }: Props) => (
  <Rows>
    <Row
      name={harnessLine(status)}
      actions={
        <>
          <Button
            disabled={!!harness.busy || status.dir === null}
            loading={harness.busy === 'terminal' && COPY.terminal}
            onClick={() => harness.setConsent('terminal')}
          >
            {COPY.terminal}
          </Button>
          <Switch
            className="ml-2"
            checked={status.enabled}
            disabled={status.dir === null}
            onChange={({ target }) => harness.setEnabled(target.checked)}
          >
            {COPY.toggle}
          </Switch>
        </>
      }
    />
    <SwitchRow
      label={COPY.experience}
      note={COPY.experienceLead}
      on={status.experience}
      disabled={!status.enabled}
      onChange={harness.setExperience}
    />
  </Rows>
)

/**
 * The component above reads `harnessSection.id`, which works because it first renders after this
 * constant has been set.
 */
export const harnessSection: SettingsSection = {
  id: 'harness',
  link: { label: COPY.title, icon: WrenchIcon },
  body: HarnessSection,
}
