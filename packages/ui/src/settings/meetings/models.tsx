/*
 * Lists the meeting models with their size and state, and offers one download button for all of
 * them while at least one is missing. `useModels` supplies the list, the failure and the download;
 * the texts turn each model id into a name, a purpose and a position.
 */
import type { EngineClient } from '@pelmoria/contract'
import { Badge, Button, Notice } from '../../kit'
import { useModels } from '../../meetings/use-models'
import { Group, Row, Rows } from '../parts'
import { MODELS_COPY, megabytes, modelName, modelStateText } from './texts'

export const Models = ({ client }: { client: EngineClient }) => {
  const { models, failure, download } = useModels(client)
  // `map` builds a new array, so sorting in place leaves the hook's `models` untouched. Two known
  // names share order 1, and the stable sort keeps such models in the order they arrived.
  const named = models.map((model) => ({ model, ...modelName(model.id) })).sort((a, b) => a.order - b.order)
  return (
    <Group title={MODELS_COPY.title} lead={MODELS_COPY.lead}>
      {named.length > 0 && (
        <Rows>
          {named.map(({ model, name, purpose }) => (
            <Row
              key={model.id}
              name={
                <>
                  {name}
                  {model.bytes > 0 && (
                    <span className="font-normal text-muted-foreground">{megabytes(model.bytes)}</span>
                  )}
                </>
              }
              note={purpose}
              actions={
                <Badge tone={model.state === 'ready' ? 'done' : 'quiet'}>{modelStateText(model)}</Badge>
              }
            >
              {model.state === 'missing' && model.error && <Notice tone="failed">{model.error}</Notice>}
            </Row>
          ))}
        </Rows>
      )}
      {models.some(({ state }) => state === 'missing') && (
        <Button variant="primary" className="self-start" onClick={download}>
          {MODELS_COPY.download}
        </Button>
      )}
      {failure && <Notice tone="failed">{MODELS_COPY.failed(failure)}</Notice>}
    </Group>
  )
}
