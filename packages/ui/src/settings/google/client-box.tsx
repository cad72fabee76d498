/*
 * Explains how to obtain an OAuth client and takes its JSON as pasted text. The draft lives here,
 * while saving and its errors belong to the parent through onSave.
 */
import { useState } from 'react'
import { Button, fieldClass, Notice } from '../../kit'
import { Group } from '../parts'
import { GOOGLE_UI } from './texts'

/** Where the person pastes an OAuth client of their own. */
export const ClientBox = ({ warn, onSave }: { warn: boolean; onSave: (json: string) => void }) => {
  // The text is not parsed here: the button only requires something besides white space and passes
  // the text on unchanged. After a failed save it stays in the field for as long as the parent
  // keeps this box open.
  const [json, setJson] = useState('')
  return (
    <Group title={GOOGLE_UI.clientTitle}>
      {warn && <Notice tone="waiting">{GOOGLE_UI.changeWarning}</Notice>}
      <ol className="list-decimal space-y-1 pl-5 text-sm text-muted-foreground">
        {GOOGLE_UI.clientSteps.map((step) => (
          <li key={step}>{step}</li>
        ))}
      </ol>
      <textarea
        aria-label={GOOGLE_UI.clientField}
        placeholder={GOOGLE_UI.clientPlaceholder}
        rows={3}
        spellCheck={false}
        value={json}
        onChange={({ target }) => setJson(target.value)}
        className={fieldClass('resize-none font-mono text-xs')}
      />
      <Button size="lg" className="self-end" disabled={!json.trim()} onClick={() => onSave(json)}>
        {GOOGLE_UI.saveClient}
      </Button>
    </Group>
  )
}
