/*
 * Starts the application: connects the main process's parts, opens and migrates the database,
 * tidies up after an interrupted run, and then opens the window. `launch` wraps the sequence and
 * keeps `launchState`, which the listeners for a second start and for closed windows consult.
 * Steps that the window needs run in order, while slow or optional work goes through
 * `inBackground`, where a failure is only logged. The updater and further clean-up follow once the
 * window is open.
 */
import { fileURLToPath } from 'node:url'
import type { RuntimeRefreshEvent } from '#bridge/events.ts'
import { isPackaged } from '#desktop/app.ts'
import { endApplication, isQuitting, quit } from '#desktop/life-cycle.ts'
import { serveScheme } from '#desktop/page-server.ts'
import type { SingleInstance } from '#desktop/single-instance.ts'
import { findAppWindow, onAllWindowsClosed, sendToAllWindows } from '#desktop/windows.ts'
import { onBoardPicture } from '#main/brands/board-news.ts'
import { withoutBrandSettledBroadcast } from '#main/brands/brand-status.ts'
import { repairBrandLogos } from '#main/brands/generation/logo-repairs.ts'
import { failOrphanedBrandWork, giveBackLostBoards } from '#main/brands/interrupted-work.ts'
import { clearStepPictures } from '#main/canvas/step-pictures.ts'
import { broadcast, setBroadcastTarget } from '#main/core/broadcast.ts'
import { captureHandled } from '#main/core/crash-reports/capture-handled.ts'
import { setCrashReportDevice } from '#main/core/crash-reports/crash-reporting.ts'
import { initDatabase, runMigrations } from '#main/core/database/database-launch.ts'
import { configureErrorRecovery } from '#main/core/error-recovery.ts'
import { startControlServer } from '#main/control/control-server.ts'
import { refreshAdminRecipesFromRemote } from '#main/core/maker/admin-recipes.ts'
import { renewCurrentLink } from '#main/core/installed-package.ts'
import { getDeviceId } from '#main/core/maker/device-identity.ts'
import { refreshGoogleFonts } from '#main/core/maker/font-catalogue.ts'
import { startTelemetry } from '#main/core/telemetry/telemetry.ts'
import { offerToDrive, renewInDrive, startDrive } from '#main/drive/drive-on-demand.ts'
import { requeueInterruptedDriveUploads } from '#main/drive/upload-queue.ts'
import { setGeneratedFileHook } from '#main/generation/generated-file-hook.ts'
import { failOrphanedGenerations, pruneOldLogRows } from '#main/generation/generation-records.ts'
import { clearLeftovers } from '#main/generation/paid-pictures/leftovers.ts'
import { takeUpPaidPictures } from '#main/generation/paid-pictures/take-up.ts'
import { tagGeneratedMediaFile } from '#main/library/library-tagging.ts'
import { makeRoomToStart } from '#main/media/disk-room.ts'
import { setRecolouredLogoHook } from '#main/media/logo-recolouring.ts'
import { noteMediaDrive } from '#main/media/media-drive.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { setupSocialRaster } from '#main/media/social-raster.ts'
import { pruneSocialThumbs } from '#main/social/social-thumbs.ts'
import { clearInterruptedEdits } from '#main/photo-edit/photo-edit-store.ts'
import { clearCutShortImport } from '#main/packs-export/pack-import.ts'
import { loadActiveOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { reconcileUnsettledGenerations } from '#main/spending/account/reconciliation.ts'
import { installAppMenu } from './app-menu.ts'
import { setupAppUpdate } from './app-update.ts'
import { createWindow } from './app-window.ts'
import { handInCreativeStores } from './creative-stores.ts'
import { registerChannels } from './channels.ts'
import { migrateStores } from './migrations.ts'
import { rendererSecurity } from './renderer-security.ts'
import { refreshModelsAtLaunch, refreshRuntimeState } from './runtime-refresh.ts'
import { arrangeShutdown } from './shutdown.ts'
import { confirmDowngradeLaunch } from './startup-dialogs.ts'
import { serveInterface, serveMedia } from './url-schemes.ts'

const DAY_MS = 24 * 60 * 60 * 1000

/**
 * The caller starts both before the launch, so the wait for the browser overlaps with the work on
 * the database.
 */
export interface Launch {
  /** The browser that draws the windows is starting meanwhile. */
  desktop: Promise<unknown>
  instance: SingleInstance
}

/**
 * It turns `ready` only after the window has been created, and `failed` as soon as the sequence
 * throws. A declined downgrade leaves it at `starting`.
 */
let launchState: 'starting' | 'ready' | 'failed' = 'starting'

export async function launch({ desktop, instance }: Launch): Promise<void> {
  // While the launch is under way a second start raises nothing, since the first window is still
  // to come. The answer is false only when the application is already quitting.
  instance.onSecondStart(() => {
    if (launchState === 'ready' && !isQuitting()) void bringWindowForward()
    return !isQuitting()
  })
  onAllWindowsClosed(() => {
    // A failed start ends by itself, once the user has answered.
    if (launchState !== 'failed' && process.platform !== 'darwin') void quit()
  })
  try {
    await runLaunchSequence(desktop)
  } catch (error) {
    // Set before the error travels on, so that windows closing afterwards don't call `quit()`.
    launchState = 'failed'
    throw error
  }
}

/** The order matters: a step may rely on every step above it. */
async function runLaunchSequence(desktop: Promise<unknown>): Promise<void> {
  setBroadcastTarget(sendToAllWindows)
  handInCreativeStores()
  onBoardPicture((brandId) => inBackground('[social]', () => startOpeningPost(brandId)))
  installAppMenu()
  // The handlers must be there before `createWindow` loads a page that calls them.
  registerChannels(rendererSecurity().handle)
  setupSocialRaster(rendererSecurity().protectWindow)
  serveSchemes()

  makeRoomToStart()
  const { downgrade, previousVersion } = initDatabase()
  // The question comes before the migrations, so a user who declines leaves with the stores not
  // migrated by this run.
  if (downgrade && previousVersion && !(await confirmDowngradeLaunch(previousVersion))) {
    return endApplication()
  }
  runMigrations(migrateStores)
  arrangeShutdown()

  startTelemetry()
  await loadActiveOpenRouterKey()
  failOrphanedGenerations()
  inBackground('[social-thumbs]', pruneSocialThumbs)
  requeueInterruptedDriveUploads()
  // Each generated file is offered to the drive, but only those not marked as local are tagged.
  setGeneratedFileHook((generationId, fileName, local) => {
    offerToDrive(generationId, fileName)
    if (!local) tagGeneratedMediaFile(fileName)
  })
  setRecolouredLogoHook(renewInDrive)
  pruneOldLogRows()
  // `unref` keeps this daily timer from holding the process open by itself.
  setInterval(pruneOldLogRows, DAY_MS).unref()
  withoutBrandSettledBroadcast(failOrphanedBrandWork)
  // Pictures already paid for are taken up before the accounts are reconciled. The boards get a
  // background task of their own, so their failure can't stop the reconciling; if taking up the
  // pictures fails, neither follows.
  inBackground('[reconcile]', async () => {
    // What was paid for and has arrived isn't lost.
    await takeUpPaidPictures()
    inBackground('[brand-boards]', giveBackLostBoards)
    await reconcileUnsettledGenerations()
  })
  startControlServer()
  inBackground('[device-identity]', async () => setCrashReportDevice(await getDeviceId()))
  // Shared by the recovery after errors and the first fetch of the models, so that windows hear of
  // both through the same event.
  const tellWindows = (event: RuntimeRefreshEvent) => void broadcast('app:runtime-refreshed', event)
  configureErrorRecovery(() => refreshRuntimeState(tellWindows))
  inBackground('[admin-models] initial fetch failed:', () => refreshModelsAtLaunch(tellWindows))
  inBackground('[admin-recipes] initial fetch failed:', refreshAdminRecipesFromRemote)
  inBackground('[fonts] initial Google Fonts fetch failed:', refreshGoogleFonts)

  // A browser that failed to start rejects here, which makes the whole launch fail.
  await desktop
  await createWindow()
  launchState = 'ready'
  startDrive()
  renewCurrentLink()
  setupAppUpdate(rendererSecurity().handle)
  inBackground('[brand-logo:migrate]', repairBrandLogos)
  inBackground('[media-drive]', () => noteMediaDrive(getMediaDirectory()))
  // Pictures that were whole get their names first: those of a pack that never arrived go after that.
  inBackground('[leftovers]', () =>
    clearLeftovers().finally(clearCutShortImport).finally(clearInterruptedEdits),
  )
  inBackground('[canvas]', clearStepPictures)
  // Comes last, so that an error during the start isn't swallowed by these handlers.
  keepRunningAfterErrors()
}

/** What writes posts is loaded when it is first needed. */
async function startOpeningPost(brandId: string): Promise<void> {
  const { maybeStartBrandDemoPost } = await import('#main/social/writing/opening-post.ts')
  await maybeStartBrandDemoPost(brandId)
}

/** A failure that nobody caught must not take the images under way with it. */
function keepRunningAfterErrors(): void {
  // With a listener in place, Node no longer ends the process on such an error.
  process.on('uncaughtException', (error) => captureHandled(error, 'uncaught'))
  process.on('unhandledRejection', (reason) => captureHandled(reason, 'uncaught'))
}

/** Neither delays the window nor fails the start. */
function inBackground(complaint: string, work: () => Promise<unknown>): void {
  // Only a rejected promise is caught here, so `work` must not throw before it returns one.
  work().catch((error: unknown) => console.error(complaint, error))
}

function serveSchemes(): void {
  serveScheme('app-media', serveMedia)
  if (isPackaged()) {
    // The folder is found relative to this module's address: from `versions/1/app/main.js` it
    // would be `versions/1/interface`. An unpackaged run skips this, as its window loads from the
    // development server.
    const folder = fileURLToPath(new URL('../interface', import.meta.url))
    serveScheme('app', (url) => serveInterface(url, folder))
  }
}

async function bringWindowForward(): Promise<void> {
  // There may be no window left, as on macOS, where closing the last one doesn't quit; a new one
  // is created then.
  const window = findAppWindow()
  if (window) await window.focus()
  else await createWindow()
}
