import type { EngineClient, TaxProfile, TaxState } from '@pelmoria/contract'
import { useCallback, useState } from 'react'
import { useLatest } from '../../client/use-latest'
import { useLedgerChange } from '../use-ledger-change'
import { ProfileForm } from './profile-form'
import { TaxCurve } from './tax-curve'
import { Year } from './year'

const CURVE_RANGE = { from: 3_000_000, to: 10_000_000, step: 100_000 }

interface Props {
  client: EngineClient
  state: TaxState
  onState: (state: TaxState) => void
}

export const PlanView = ({ client, state, onState }: Props) => {
  // While the view is open, changes made elsewhere affect neither the form nor its results.
  const [saved, setSaved] = useState(state.profile)
  const { error, change } = useLedgerChange(onState)
  const save = (profile: TaxProfile) =>
    change(
      'profile',
      () => client.call('tax.setProfile', { profile }),
      () => setSaved(profile),
    )
  return (
    <>
      <ProfileForm client={client} stored={state.profile} error={error} onSave={save} />
      {saved && <Results client={client} profile={saved} />}
    </>
  )
}

const Results = ({ client, profile }: { client: EngineClient; profile: TaxProfile }) => {
  const plan = useLatest(
    useCallback(() => client.call('tax.plan', { profile }).catch(() => undefined), [client, profile]),
  )
  const curve = useLatest(
    useCallback(
      () => client.call('tax.curve', { profile, ...CURVE_RANGE }).catch(() => undefined),
      [client, profile],
    ),
  )
  return (
    <>
      {curve && <TaxCurve points={curve.points} threshold={curve.booksThreshold} />}
      {plan?.years.map((y) => (
        <Year key={y.year} y={y} alone={plan.years.length === 1} />
      ))}
    </>
  )
}
