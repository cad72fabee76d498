/*
 * Shows a select for the node's model, one field for each parameter that this model declares, and
 * a box for the prompt. Nothing is stored here: an edit goes up as a function from node to node,
 * and the new values come back through the `node` prop.
 */
import type { FlowNode, ImageModelView } from '@pelmoria/contract'
import { fieldClass, Labelled } from '../../kit'
import { IMG } from '../texts'
import { ParamField, TextBox } from './fields'
import { modelLine, modelsFor, withModel } from './model-choice'
import { type Change, withParam } from './node-fields'
import { paramLabel } from './texts'

interface Props {
  node: FlowNode
  models: readonly ImageModelView[]
  onChange: (change: Change) => void
}

/** Chooses a node's model and sets the model's parameters. */
export const ModelFields = ({ node, models, onChange }: Props) => {
  // A node without a model gets the empty id, which the select shows as an extra option unless an
  // offered model has it.
  const { kind, model: id = '', params } = node
  const offered = modelsFor(kind, models)
  // Searched among all models, not just the offered ones. A stored model that does not suit this
  // kind of node thus keeps its label and its parameter fields, while one that is not in the list
  // is shown by its bare id.
  const model = models.find((one) => one.id === id)
  return (
    <>
      <Labelled label={IMG.model}>
        <select
          value={id}
          onChange={({ target }) => onChange((now) => withModel(now, target.value, models))}
          className={fieldClass()}
        >
          {!offered.some((one) => one.id === id) && (
            <option value={id}>{model ? modelLine(model) : id}</option>
          )}
          {offered.map((one) => (
            <option key={one.id} value={one.id}>
              {modelLine(one)}
            </option>
          ))}
        </select>
      </Labelled>
      {model && (
        <div className="grid grid-cols-2 gap-2 empty:hidden">
          {Object.entries(model.params).map(([key, spec]) => (
            <ParamField
              // Another model's field must not keep the typed text.
              key={`${id} ${key}`}
              label={paramLabel(key)}
              spec={spec}
              value={params[key] as string | number | undefined}
              onChange={(value) => onChange(withParam(key, value))}
            />
          ))}
        </div>
      )}
      <TextBox
        label={paramLabel('prompt')}
        value={params.prompt}
        rows={2}
        onChange={(value) => onChange(withParam('prompt', value))}
      />
    </>
  )
}
