/*
 * Connects the request channels of the whole main process to one `handle`, by passing it to the
 * registration function of each family. The launch calls this before it opens the database and
 * long before it creates the window. Handlers therefore exist by the time a page can ask, but a
 * registration function must not read the database while it registers; that has to wait until a
 * request comes in. The calls are plain and synchronous, so an error thrown by one skips those
 * below it and fails the launch.
 */
import type { Handle } from '#bridge/handlers.ts'
import { registerBrandbookIpc } from '#main/brandbook/brandbook-ipc.ts'
import { registerBrandBoardIpc } from '#main/brands/brand-board-ipc.ts'
import { registerBrandBuildIpc } from '#main/brands/brand-build-ipc.ts'
import { registerBrandInspirationIpc } from '#main/brands/brand-inspiration-ipc.ts'
import { registerBrandPatternsIpc } from '#main/brands/brand-patterns-ipc.ts'
import { registerBrandRefinementIpc } from '#main/brands/brand-refinement-ipc.ts'
import { registerBrandsIpc } from '#main/brands/brands-ipc.ts'
import { registerCustomRecipesIpc } from '#main/canvas/custom-recipes-ipc.ts'
import { registerOrchestrationsIpc } from '#main/canvas/orchestrations-ipc.ts'
import { registerCharacterIpc } from '#main/characters/characters-ipc.ts'
import { registerControlIpc } from '#main/control/control-ipc.ts'
import { registerUnsentIpc } from '#main/core/database/unsent-ipc.ts'
import { registerAdminModelsIpc } from '#main/core/maker/admin-models-ipc.ts'
import { registerAdminRecipesIpc } from '#main/core/maker/admin-recipes-ipc.ts'
import { registerAdminRequestsIpc } from '#main/core/maker/admin-requests-ipc.ts'
import { registerFontsIpc } from '#main/core/maker/fonts-ipc.ts'
import { registerTelemetryIpc } from '#main/core/telemetry/telemetry-ipc.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { registerDriveHandlers } from '#main/drive/drive-ipc.ts'
import { registerGenerationIpc } from '#main/generation/generation-ipc.ts'
import { registerMockupIpc } from '#main/generation/mockup-ipc.ts'
import { registerLocalJobsIpc } from '#main/library/local-jobs-ipc.ts'
import { registerMediaIpc } from '#main/library/media-ipc.ts'
import { registerBrandPacksIpc } from '#main/packs-export/brand-packs-ipc.ts'
import { registerFigmaIpc } from '#main/figma/figma-ipc.ts'
import { registerCreatorPacksIpc } from '#main/packs-export/creator-packs-ipc.ts'
import { registerMediaUsersIpc } from '#main/packs-export/media-users-ipc.ts'
import { registerPostPacksIpc } from '#main/packs-export/post-packs-ipc.ts'
import { registerGradeIpc } from '#main/photo-edit/grade/grade-ipc.ts'
import { registerPhotoEditIpc } from '#main/photo-edit/photo-edit-ipc.ts'
import { registerSocialFormatsIpc } from '#main/social/social-formats-ipc.ts'
import { registerSocialPicturesIpc } from '#main/social/social-pictures-ipc.ts'
import { registerSocialPostsIpc } from '#main/social/social-posts-ipc.ts'
import { registerSocialWritingIpc } from '#main/social/social-writing-ipc.ts'
import { registerOpenRouterKeysIpc } from '#main/spending/account/openrouter-keys-ipc.ts'
import { registerStylesIpc } from '#main/styles/styles-ipc.ts'
import { registerAppIpc } from './app-ipc.ts'
import { registerMediaFolderIpc } from './media-folder-ipc.ts'
import { registerOpenRouterIpc } from './openrouter-ipc.ts'

/** Every request channel, family by family. Only those of the updater follow later. */
export function registerChannels(handle: Handle): void {
  registerTelemetryIpc(handle)
  registerMediaIpc(handle)
  registerMediaFolderIpc(handle)
  registerMediaUsersIpc(handle)
  registerLocalJobsIpc(handle)
  registerAdminModelsIpc(handle)
  registerAdminRecipesIpc(handle)
  registerAdminRequestsIpc(handle)
  registerFontsIpc(handle)
  // Besides the handle, this family takes a callback that records an `integration` event with the
  // kind it is given. The drive code thus gets its telemetry from here, as an argument.
  registerDriveHandlers(handle, (kind) => trackTelemetry('integration', { kind }))
  // Brings four families at once: application, settings, links and clipboard. The stored settings
  // are read when a request asks for them, not during this call.
  registerAppIpc(handle)
  registerUnsentIpc(handle)
  registerOpenRouterKeysIpc(handle)
  registerOpenRouterIpc(handle)
  registerMockupIpc(handle)
  registerGenerationIpc(handle)
  registerBrandsIpc(handle)
  registerBrandBuildIpc(handle)
  registerBrandBoardIpc(handle)
  registerBrandInspirationIpc(handle)
  registerBrandPatternsIpc(handle)
  registerBrandRefinementIpc(handle)
  registerBrandPacksIpc(handle)
  registerBrandbookIpc(handle)
  registerPhotoEditIpc(handle)
  registerSocialPostsIpc(handle)
  registerSocialFormatsIpc(handle)
  registerPostPacksIpc(handle)
  registerSocialPicturesIpc(handle)
  registerGradeIpc(handle)
  registerSocialWritingIpc(handle)
  registerOrchestrationsIpc(handle)
  registerCustomRecipesIpc(handle)
  registerCharacterIpc(handle)
  registerStylesIpc(handle)
  registerCreatorPacksIpc(handle)
  registerControlIpc(handle)
  // A new family belongs in this list, so that its handlers are in place before the window loads.
  // The updater can come later because `setupAppUpdate` registers its own channels, with the
  // handle from `rendererSecurity()`, once the window has been opened.
  registerFigmaIpc(handle)
}
