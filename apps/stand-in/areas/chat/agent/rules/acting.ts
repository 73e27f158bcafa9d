import type { MutationReceipt } from '@zenqo/contracts/chat/mutation-receipt.ts'
import { type Action, applyAction } from '../../../actions/receipts/receipts.ts'
import type { LiveTurn } from '../turn.ts'

/** Makes the changes in the name of this turn. */
export const apply = ({ server, account, request }: LiveTurn, action: Action): Promise<MutationReceipt> =>
  server.database.write(transaction => applyAction(transaction, account, request.turnId, action))

/** The same as a tool call under a step, so that the answer gets the receipt's card. */
export const takeAction = (turn: LiveTurn, label: string, action: Action) =>
  turn.tool('take_action', { action: action.action }, label, () => apply(turn, action))
