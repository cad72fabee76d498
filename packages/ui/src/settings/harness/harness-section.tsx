import type { HarnessStatus } from '@pelmoria/contract'
import { Button, InlineConfirm, Notice, rovingList, Switch, WrenchIcon } from '../../kit'
import { Group, Row, Rows, Section, SwitchRow } from '../parts'
import { projectName, type SectionProps, type SettingsSection } from '../settings-section'
import { graphLine, harnessLine } from './status-lines'
import { HARNESS_COPY as COPY } from './texts'
import { ToolList } from './tool-list'
import { type Harness, useHarness } from './use-harness'

/** The plug-in that Claude conversations load, the programs that agents use, and each project's code graph. */
const HarnessSection = ({ client, shell, projects }: SectionProps) => {
  const harness = useHarness(client)
  const { status, consent, note } = harness
  if (!status) return null
  return (
    <Section id={harnessSection.id} title={COPY.title}>
      <PlugIn status={status} harness={harness} />
      <ToolList status={status} harness={harness} atPc={shell !== undefined} />
      {consent && (
        <InlineConfirm
          key={consent}
          label={COPY.consent}
          answer={COPY.agree}
          busy={!!harness.busy}
          onAgree={() => harness.install(consent)}
          onCancel={() => harness.setConsent(undefined)}
        >
          {consent === 'graphify' ? COPY.graphifyConsent : COPY.terminalConsent}
        </InlineConfirm>
      )}
      {note && <Notice {...note} />}
      {status.graphs.length > 0 && <Graphs status={status} harness={harness} projects={projects} />}
    </Section>
  )
}

type Props = { status: HarnessStatus; harness: Harness }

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

const Graphs = ({ status, harness, projects }: Props & Pick<SectionProps, 'projects'>) => (
  <Group title={COPY.graphsTitle}>
    <Rows ref={rovingList}>
      {status.graphs.map((graph) => (
        <Row
          key={graph.projectId}
          name={projectName(projects, graph.projectId)}
          note={graphLine(graph)}
          actions={
            graph.state !== 'building' &&
            status.graphify.installed && (
              <Button onClick={() => harness.buildGraph(graph.projectId)}>{COPY.rebuild}</Button>
            )
          }
        />
      ))}
    </Rows>
  </Group>
)

export const harnessSection: SettingsSection = {
  id: 'harness',
  link: { label: COPY.title, icon: WrenchIcon },
  body: HarnessSection,
}
