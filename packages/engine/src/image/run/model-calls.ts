/*
 * Wraps a model's functions for use by a node's kind. Pictures are requested directly and priced
 * here, while videos and sounds go through `clipCall`, which adds their cost itself. All three
 * write to the execution's shared `spending`, so the cost is known even if the node later throws.
 */
import { failureText } from '../../core'
import { isAnswerLost } from '../flow/answer-lost'
import type { MadeImages } from '../flow/model-adapter'
import { PaidFailure } from '../flow/paid-failure'
import type { RunContext } from '../flow/run-context'
import { withMarginUsd } from '../keys/payment'
import { scrub } from '../keys/scrub'
import { clipCall } from './clip-call'
import type { Execution } from './execution'
import type { ModelAccess } from './model-access'

/** The model calls of a node's run context. They add up the costs and remove the key from errors. */
export const modelCalls = (
  execution: Execution,
  { key, meter: makeMeter }: ModelAccess,
): Pick<RunContext, 'call' | 'video' | 'audio'> => {
  const { pc, signal, spending } = execution
  /** Removes the API key from errors, and counts what a failed call has cost. */
  const withSafeErrors = async <T>(work: () => Promise<T>): Promise<T> => {
    try {
      // The `await` is needed: without it, a rejected promise would leave the function without
      // passing the catch.
      return await work()
    } catch (error) {
      // Counted before the error is replaced, since the new one carries only a text.
      if (error instanceof PaidFailure) spending.usd += error.costUsd
      throw new Error(scrub(failureText(error), key))
    }
  }
  /** A request that was interrupted may have been carried out, so its price counts. */
  const noteIfCutOff = <T>(request: Promise<T>): Promise<T> =>
    request.catch((error: unknown) => {
      // Only marks the node. The estimated price is applied when the node's cost is booked.
      if (signal.aborted || isAnswerLost(error)) spending.cutOff = true
      throw error
    })
  return {
    call: (model, request) =>
      withSafeErrors(async () => {
        // A fresh meter for each call, so that its charge does not include earlier calls.
        const meter = makeMeter?.()
        // With credits, the meter's charge replaces the cost that the model reports, and only the
        // lost part gets the margin.
        const costOf = ({ costUsd, lostUsd = 0 }: Pick<MadeImages, 'costUsd' | 'lostUsd'>) =>
          meter ? meter.chargedUsd() + withMarginUsd(lostUsd) : costUsd + lostUsd
        const context = { key, fetch: meter?.fetch ?? pc.fetch, signal }
        // `noteIfCutOff` comes first because it must see the original error, which the next step
        // replaces.
        const made = await noteIfCutOff(model.call(request, context)).catch((error: unknown) => {
          // An error without a cost counts as 0, but with credits the meter's charge is still
          // added.
          const paid = error instanceof PaidFailure ? error : { costUsd: 0 }
          throw new PaidFailure(failureText(error), costOf(paid))
        })
        const costUsd = costOf(made)
        // Reached only on success. A failed call is added in `withSafeErrors`, so neither is
        // counted twice.
        spending.usd += costUsd
        return { images: made.images, costUsd }
      }),

    video: (model, request) =>
      withSafeErrors(async () => {
        const { id, video } = model
        if (!video) throw new Error(`${id} makes no videos`)
        const { mode, params, inputSeconds } = request
        return clipCall(execution, key, model, {
          submit: (context) => video.submit(request, context),
          usd: video.estimate(params, mode, { inputSeconds }),
        })
      }),

    audio: (model, request) =>
      withSafeErrors(async () => {
        const { id, audio } = model
        if (!audio) throw new Error(`${id} makes no sounds`)
        return clipCall(execution, key, model, {
          submit: (context) => audio.submit(request, context),
          usd: audio.estimate(request.params, request.prompt),
        })
      }),
  }
}
