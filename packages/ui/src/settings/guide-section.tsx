/*
 * Switches the guides on or off and starts them over. The state itself lives in the guide's own
 * module and is read through a hook; the section keeps only whether to confirm a restart.
 */
import { useState } from 'react'
import { resetGuide, setGuideOn, useGuideState } from '../guide/guide-state'
import { guideText } from '../guide/texts'
import { Button, InfoIcon } from '../kit'
import { Footnote, Rows, Section, SwitchRow } from './parts'
import type { SettingsSection } from './settings-section'

/** Turns the guides off, or restarts them. */
const GuideSettings = () => {
  const { off } = useGuideState()
  // Controls just the text of the status line. Its element stays in the page while empty, so that
  // screen readers notice when the text appears.
  const [startedOver, setStartedOver] = useState(false)
  const { title, lead, on, reset, resetDone, local } = guideText().settings
  return (
    <Section id={guideSection.id} data-guide={guideSection.id} title={title} lead={lead}>
      <Rows>
        <SwitchRow
          label={on}
          on={!off}
          onChange={(wanted) => {
            setGuideOn(wanted)
            // The confirmation belongs to the last restart, so using the switch clears it.
            setStartedOver(false)
          }}
        />
      </Rows>
      <div className="flex flex-wrap items-center gap-3">
        <Button
          onClick={() => {
            resetGuide()
            setStartedOver(true)
          }}
        >
          {reset}
        </Button>
        <p role="status" className="text-sm text-muted-foreground">
          {startedOver && resetDone}
        </p>
      </div>
      <Footnote>{local}</Footnote>
    </Section>
  )
}

/**
 * The label of the link is read once, when the module loads, whereas the component asks for its
 * texts on each render.
 */
export const guideSection: SettingsSection = {
  id: 'guide-settings',
  link: { label: guideText().settings.title, icon: InfoIcon },
  body: GuideSettings,
}
