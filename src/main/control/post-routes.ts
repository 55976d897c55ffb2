/*
 * Lists a brand's posts with what new ones can be made of, and makes new posts in two ways. Either
 * the studio writes them, which is started here and answered before the work is done, or the
 * assistant asks for the brief, designs the post itself and sends back a finished template to be
 * stored. Bodies are checked before a post or a folder is made. `designRules` and
 * `describeWritten` are shared with the routes for single formats, so both describe a layout in
 * the same terms.
 */
import { listBrandImageModels } from '#main/brands/generation/brand-image-models.ts'
import { socialArtDirectionForAgent } from '#main/social/prompts/art-direction.ts'
import { socialTemplateContract } from '#main/social/prompts/layer-contract.ts'
import { socialMediumLines } from '#main/social/prompts/medium-lines.ts'
import { listSocialCreations } from '#main/social/social-creations.ts'
import { listSocialFolders } from '#main/social/social-folders.ts'
import { createSocialCreation, requireBuiltBrand } from '#main/social/writing/create-post.ts'
import { layoutVersion } from '#main/social/writing/layout-identity.ts'
import { listSocialModelIds } from '#main/social/writing/layout-model.ts'
import { resolveSocialCreation } from '#main/social/writing/requested-work.ts'
import {
  buildNewSocialCreationBrief,
  insertWrittenSocialCreation,
  listBrandSocialPictures,
  type WriteResult,
} from '#main/social/writing/written-posts.ts'
import { recordMcpRequest } from '#main/spending/account/spend-guard.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { isFiniteNumber, isRecord } from '#shared/records.ts'
import type { SocialLayoutGrid } from '#shared/social/social-grid.ts'
import { DEFAULT_SOCIAL_FORMAT, socialFormat } from '#shared/social/social-formats.ts'
import type { SocialCreation } from '#shared/social/social-posts.ts'
import { SOCIAL_POOL_MAX } from '#shared/social/social-template.ts'
import {
  accept,
  answering,
  answeringBody,
  type Fields,
  orRefuse,
  Refusal,
  refuseOverMcpRate,
  str3,
} from './answers.ts'
import { requireBrand, requireBrandId } from './brand-routes.ts'
import {
  brandFolderId,
  formatFromBody,
  formatsFromBody,
  postPictureFileNames,
  requirePictures,
  socialErrorCode,
  textsIn,
  writerLabel,
} from './post-requests.ts'
import {
  creationPreview,
  describeCreation,
  describeFormat,
  formatCatalogue,
  layoutChecks,
} from './post-view.ts'
import { openBrandInApp } from './window-follows.ts'

/** All posts of a brand, and what new ones can be made of. With `template`, also the design of one of them. */
export const routeBrandSocialGet = answering(({ param, url }) => {
  const brand = requireBrand(param)
  const wanted = (url.searchParams.get('template') ?? '').trim()
  // Looked up within this brand, so the id of another brand's post ends in the 404 below. Without
  // the parameter there is no post and no refusal.
  const post = wanted ? resolveSocialCreation(brand.id, wanted) : null
  if (wanted && !post) throw new Refusal(404, 'Post not found on this brand.')
  const posts = listSocialCreations().filter(({ brandId }) => brandId === brand.id)
  return {
    brand: describeOwner(brand),
    creations: posts.map(describeCreation),
    folders: listSocialFolders()
      .filter(({ brandId }) => brandId === brand.id)
      .map(({ id, name }) => ({ id, name })),
    formats: formatCatalogue(),
    models: {
      post: listSocialModelIds(),
      image: listBrandImageModels().map(({ id, label }) => ({ id, label })),
    },
    pictures: describePictures(brand, posts),
    ...(post ? describeDesign(post) : { template: null, contract: null }),
  }
})

function describeOwner({ id, name, language, status, colors, logoSvgFileName, logoFileName }: Brand) {
  // A vector logo wins over a raster one when the brand has both.
  const logo = logoSvgFileName ? 'vector' : logoFileName ? 'raster' : 'none'
  // Colors may be absent altogether, which counts as no palette, just like an empty list.
  return { id, name, language, status, hasPalette: (colors?.length ?? 0) > 0, logo }
}

function describePictures(brand: Brand, posts: readonly SocialCreation[]) {
  // Collected from the pools of all layouts of all the brand's posts, not just from first formats.
  // A layout without a pool adds nothing.
  const used = new Set(
    posts.flatMap(({ layouts }) => Object.values(layouts).flatMap(({ pool = [] }) => pool)),
  )
  return listBrandSocialPictures(brand).map((picture) => ({ ...picture, used: used.has(picture.fileName) }))
}

function describeDesign(post: SocialCreation) {
  const [format = DEFAULT_SOCIAL_FORMAT] = post.formats
  // The first format stands for the post's design. Until it is laid out the template is null, but
  // the contract and art direction are still given, without a grid.
  const template = post.layouts[format] ?? null
  return { template, ...designRules(format, template?.layoutGrid), creation: describeCreation(post) }
}

/** What somebody has to know who writes a layout for the format. */
export function designRules(format: string, grid?: SocialLayoutGrid) {
  // `grid` ties the contract to the grid of an existing layout; it is left out when there is none
  // to follow.
  return {
    contract: socialTemplateContract(format, grid),
    artDirection: socialArtDirectionForAgent(),
    medium: socialMediumLines(format).join('\n').trim(),
  }
}

/** Has the studio write a post, or one by each of the named models. */
export const routeBrandSocialCreate = answeringBody(async (body, { response }) => {
  // Starts the work and answers at once. Formats, pictures and models are checked ahead of the
  // rate, so a request that could never run is refused for its real reason.
  const brandId = requireBrandId(body)
  const formats = formatsFromBody(body, 'Use ids from get_brand_posts or post_formats.')
  const pictures = await postPictureFileNames(body)
  const modelIds = readModelIds(body)
  // True means that the refusal has been answered already.
  if (await refuseOverMcpRate(response)) return
  const { imageCount } = body
  const creations = await orRefuse(
    'Could not start the post.',
    () => {
      // No folder is made for a brand that can't have posts.
      const brand = requireBuiltBrand(brandId)
      // Built once and shared by all models, so their posts differ in nothing but the model, and
      // the folder is looked up or made a single time. An `imageCount` that isn't a finite number,
      // such as the text "3", becomes 1.
      const order = {
        brandId,
        folderId: brandFolderId(brand.id, str3(body, 'folder')),
        formats: formats.length > 0 ? formats : [DEFAULT_SOCIAL_FORMAT],
        brief: readBrief(body),
        postType: str3(body, 'postType') || null,
        fileNames: pictures.slice(0, SOCIAL_POOL_MAX),
        generateImage: body['generateImage'] === true,
        imageCount: isFiniteNumber(imageCount) ? imageCount : 1,
        imageModelId: str3(body, 'imageModelId') || null,
      }
      // One post for each entry. Two named models give two posts, and the single null from
      // `readModelIds` gives one.
      return modelIds.map((modelId) => createSocialCreation({ ...order, modelId }))
    },
    socialErrorCode,
  )
  // Counted once for the request, however many models write, and only after the posts were
  // created.
  recordMcpRequest()
  openBrandInApp(brandId)
  // `dropped` names the pictures past the limit, so the assistant learns that they were not used.
  // With a limit of ten, twelve pictures leave the last two there.
  accept(response, {
    started: true,
    brandId,
    creations: creations.map(describeCreation),
    dropped: pictures.slice(SOCIAL_POOL_MAX),
  })
})

/** One null lets the studio choose. */
function readModelIds(body: Fields): (string | null)[] {
  const wanted = textsIn(body['modelIds'])
  const offered = listSocialModelIds()
  // All unknown ids are gathered and named in one refusal, together with the ones on offer, so
  // that one retry can be enough.
  const unknown = wanted.filter((id) => !offered.includes(id))
  if (unknown.length > 0) {
    throw new Refusal(400, `Unknown post model(s): ${unknown.join(', ')}. Available: ${offered.join(', ')}.`)
  }
  return wanted.length > 0 ? wanted : [null]
}

function readBrief(body: Fields): string {
  const copy = str3(body, 'copy')
  // Empty parts are filtered out, so copy without a brief doesn't begin with a blank line. The
  // brief "Summer sale" with the copy "Now on" gives two lines: "Summer sale" and "Copy, word for
  // word: Now on".
  return [str3(body, 'brief'), copy && `Copy, word for word: ${copy}`].filter(Boolean).join('\n')
}

/** What the studio's own designer would be told, for an assistant that designs the post itself. */
export const routeBrandSocialBrief = answeringBody(async (body) => {
  const brandId = requireBrandId(body)
  const format = readFormat(body)
  // Pictures named by path are taken into the library here, so the later write can refer to them
  // by file name.
  const pictures = await postPictureFileNames(body)
  const brief = await orRefuse(
    'Could not build the brief.',
    () =>
      buildNewSocialCreationBrief({
        brandId,
        format,
        brief: str3(body, 'brief'),
        postType: str3(body, 'postType') || null,
        fileNames: pictures.slice(0, SOCIAL_POOL_MAX),
      }),
    socialErrorCode,
  )
  // No grid is passed, since the post has no layout yet that could set one.
  const { contract, artDirection } = designRules(format)
  return { ...brief, formatInfo: describeFormat(socialFormat(format)), contract, artDirection }
})

/**
 * Stores a post that the assistant designed. No rate check and no counting here: the layout
 * arrives finished in the body.
 */
export const routeBrandSocialWrite = answeringBody(async (body) => {
  const brandId = requireBrandId(body)
  const { template } = body
  if (!isRecord(template)) {
    throw new Refusal(400, 'template is required — a complete post: { name, vibe, background, layers }.')
  }
  const format = readFormat(body)
  // File names only. Unlike the brief, this route takes in no paths, so the pictures have to be in
  // the library by now.
  const fileNames = textsIn(body['fileNames'])
  await requirePictures(fileNames, 'Pass the fileNames the brief came back with.')
  // `requireBuiltBrand` sits inside the folder argument and runs before the folder is looked up or
  // made, so a brand that can't have posts gets no new folder.
  const written = await orRefuse(
    'Could not store the post.',
    () =>
      insertWrittenSocialCreation({
        brandId,
        template,
        format,
        fileNames: fileNames.slice(0, SOCIAL_POOL_MAX),
        brief: str3(body, 'brief'),
        postType: str3(body, 'postType') || null,
        folderId: brandFolderId(requireBuiltBrand(brandId).id, str3(body, 'folder')),
        writtenBy: writerLabel(str3(body, 'writtenBy')),
      }),
    socialErrorCode,
  )
  openBrandInApp(brandId)
  return describeWritten(written, format)
})

/** Shows an assistant what has become of its layout, so that it can judge its own work. */
export async function describeWritten({ creation, layout, notes }: WriteResult, format: string) {
  // The version is taken from the layout as it was stored, not as it was sent. The assistant
  // passes it back with its next write of this format.
  return {
    creation: describeCreation(creation),
    layout,
    layoutVersion: layoutVersion(layout),
    notes,
    checks: layoutChecks(creation, layout),
    preview: await creationPreview(creation, format),
  }
}

function readFormat(body: Fields): string {
  // Only an absent format falls back to the default; one that is given but unknown is refused, so
  // a typo doesn't quietly yield another size.
  return str3(body, 'format') ? formatFromBody(body) : DEFAULT_SOCIAL_FORMAT
}
