import { Disclosure } from '../kit'
import { TAX_UI } from './texts'

export const Assumptions = ({ items }: { items: string[] }) =>
  items.length > 0 && (
    <Disclosure label={TAX_UI.assumptions}>
      <ul className="list-disc space-y-1 pt-1 pl-4 text-xs text-muted-foreground">
        {items.map((item) => (
          <li key={item}>{item}</li>
        ))}
      </ul>
    </Disclosure>
  )
