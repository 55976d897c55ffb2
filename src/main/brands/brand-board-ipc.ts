import { boardPlanMembers } from '#bridge/brands.ts'
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { isPackaged } from '#desktop/app.ts'
import { tryAnswer } from '#main/shell/channel-errors.ts'
import { BOARD_SLOT_COUNT } from '#shared/brand-departments.ts'
import { planBoard } from './board-planning.ts'
import { foundBrand, readBrandImageRequest } from './brand-requests.ts'
import { getBrand } from './brand-store.ts'
import { setBrandBoardPlan } from './brand-writers.ts'

export function registerBrandBoardIpc(handle: Handle): void {
  if (!isPackaged()) registerReplanning(handle)
}

/** For looking at plans while working on the planner: nothing is drawn and no product photo is used up. */
function registerReplanning(handle: Handle): void {
  registerHandlers(handle, boardPlanMembers, {
    replanBrand: (sent) =>
      tryAnswer('Failed to plan the board.', async () => {
        const { id } = readBrandImageRequest(sent)
        const { plan } = await planBoard(id, 'build', BOARD_SLOT_COUNT, { peek: true })
        setBrandBoardPlan(id, plan)
        return { brand: foundBrand(getBrand(id)) }
      }),
  })
}
