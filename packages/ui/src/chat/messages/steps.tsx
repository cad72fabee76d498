import { Disclosure, tooltip } from '../../kit'
import { UI } from '../../texts'

/** The steps that the agent took for an answer. */
export const Steps = ({ steps }: { steps: string[] }) => (
  <Disclosure label={UI.steps(steps.length)}>
    <ol className="ml-1.5 border-l border-border py-0.5 pl-3.5 font-mono text-xs text-muted-foreground">
      {steps.map((step, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes, and steps may read the same
        <li key={index} {...tooltip(step)} className="truncate leading-6">
          {step}
        </li>
      ))}
    </ol>
  </Disclosure>
)
