/**
 * Every sentence in which the studio tells people of a failure, under the key of its translation. What fails throws
 * `failure('errors.folderUnreachable', { folder })`; records keep the sentence, assistants read it, and the window finds
 * key and values again by this table (`recogniseFailure`) to say it in the user's language.
 *
 * A new sentence needs a line here and one in the Polish catalogue. The English catalogue takes it from here, unless
 * its own file words it differently for the window. Where a sentence is reworded, the old one stays behind the new one,
 * because records still hold it. Nothing else depends on the words: whoever acts on a failure asks `isFailure` for its key.
 */
const FAILURES = {
  // What is gone.
  'errors.missing.brand': 'Brand not found.',
  'errors.missing.style': 'Style not found.',
  'errors.missing.character': 'Character not found.',
  'errors.missing.image': 'Source image not found.',
  'errors.missing.orchestration': 'Orchestration not found.',
  'errors.missing.recipe': 'Recipe not found.',
  'errors.missing.post': 'Post not found.',
  'errors.missing.postFolder': 'Folder not found.',
  'errors.missing.format': 'Format not found.',
  'errors.missing.version': 'Version not found.',
  'errors.missing.pattern': 'Pattern not found.',
  'errors.missing.palette': 'Palette proposal not found.',
  'errors.missing.boardImage': 'Image not found.',
  'errors.missing.model': 'Model not found.',
  'errors.missing.key': 'Key not found.',
  'errors.missing.picture': 'Not found.',
  'errors.missing.preset': 'Unknown preset.',
  'imageTile.missing': 'File not found.',

  // Disk and folder.
  'errors.disk.full': 'There is no space left on the disk. Make some room, then try again.',
  'errors.disk.readOnly': 'The disk is read-only: nothing can be saved on it.',
  'errors.disk.forbidden': 'There is no permission to write or read in that place.',
  'errors.disk.failing':
    'The disk could not be read or written. Check that it is connected and has free space.',
  'errors.disk.busy': [
    "Another program is using the file with Lunet's data, so nothing could be saved. Close that program or wait a moment, then try again.",
    'database is locked',
  ],
  'errors.disk.damaged': [
    "The file with Lunet's data is damaged.",
    'database disk image is malformed',
    'file is not a database',
  ],
  'errors.folderUnreachable': 'The folder {folder} could not be reached.',
  'errors.folder.driveGone': 'The drive with the media folder is not connected.',
  'errors.folder.unreadable': 'The media folder could not be read.',
  'errors.folder.full': 'No space left on the disk holding the media folder.',
  'errors.folder.readOnly': 'The media folder is on a read-only volume.',
  'errors.folder.forbidden': 'No permission to write to the media folder ({folder}).',
  'errors.folder.choosing': 'A folder selection is already in progress.',
  'errors.folder.noPrevious': 'No previous folder is available.',
  'errors.folder.notMedia': 'This is not a media folder.',
  'settings.general.outputFolder.isCurrent': 'That is already the current folder.',
  'settings.general.outputFolder.notOrdinary': 'Choose an ordinary folder for your images.',

  // Start and windows.
  'errors.start.noAnswer':
    'Lunet is already running, but it doesn’t answer. End it, or restart the computer.',
  'errors.start.noBrowser':
    'No browser was found to draw the windows. Install Chromium, Google Chrome or Microsoft Edge, or name one in LUNET_BROWSER.',
  'errors.start.browserFailed': 'The browser that draws the windows did not start.',
  'errors.start.browserEnded': 'The browser that draws the windows has ended.',

  // Files and pictures.
  'errors.file.invalidName': 'Invalid file name.',
  'errors.file.nameTooLong': 'The file name is too long.',
  'errors.file.exists': 'A file with that name already exists.',
  'errors.file.noName': 'The file has no name.',
  'errors.file.formats': 'Supported images: JPG, PNG, WebP, GIF and SVG.',
  'errors.file.pictureFormats': 'Choose a PNG, JPG, WebP or GIF image.',
  'errors.file.tooManyPixels': 'This image has too many pixels. Make it smaller and try again.',
  'errors.file.size': 'Images must be between 1 byte and 25 MB.',
  'errors.file.sizeLimit': 'Images must not exceed {max} MB.',
  'errors.file.unfit': 'Invalid or oversized media file.',
  'errors.file.otherFormat': 'The image content does not match its file extension.',
  'errors.file.tooLargeToSave': 'The image is too large to save, even compressed.',
  'errors.file.encoding': 'This SVG file is stored as {encoding}. Save it as UTF-8 and try again.',
  'errors.file.nothingToExport': 'Nothing to export.',
  'errors.drawing.failed': 'The drawing could not be drawn.',
  'errors.drawing.tooLong': 'This drawing takes too long to draw.',
  'errors.logo.noSize': 'The logo image has no usable dimensions.',
  'errors.logo.tooLarge': 'The logo file is too large; keep it under {max} MB.',
  'errors.logo.empty': 'Empty SVG content.',
  'errors.logo.notSvg': 'Not an SVG file.',
  'errors.logo.fileGone':
    "The brand's logo is no longer in the output folder. Choose another one, or add the file again.",
  'errors.logo.own': "The brand's own logo is kept as supplied.",

  // Work on this computer.
  'errors.local.stopped': 'Background removal worker stopped.',
  'errors.local.cutoutTooLong': 'Background removal took too long and was stopped.',
  'errors.local.upscaleTooLong': 'Upscaling took too long and was stopped.',
  'errors.local.noSubject': 'The cut-out found no subject in the image.',
  'errors.local.empty': 'The model returned an empty transparent image.',
  'errors.local.noMask': 'Model returned no usable mask.',
  'errors.local.noImage': 'Model returned no usable image.',
  'errors.local.noSize': 'Could not read the image size.',
  'errors.local.upscaledTooLarge': 'The upscaled image is too large to save. Pick ×2 or a smaller image.',
  'errors.local.tooWide':
    'The result would be {size} px wide, over the {max} px limit. Pick ×2 or a smaller image.',
  'errors.local.sourceRequired': 'Source image is required.',
  'errors.modelUnreachable':
    'The model for {purpose} could not be fetched: {host} cannot be reached from here.',
  'errors.localModel.notConfigured': 'The model for {purpose} is not configured in this build of Lunet.',
  'errors.localModel.corrupted': 'Model download is corrupted. Try again.',
  'errors.localModel.stalled': 'Model download stalled. Try again.',
  'errors.localModel.unreached':
    "The model for this couldn't be downloaded. Check your internet and try again.",
  'errors.localModel.failed': 'Model download failed (HTTP {status}).',

  // Key, balance, models.
  'generation.guard.no_key': 'No active OpenRouter API key.',
  'errors.key.noneSelected': 'No OpenRouter API key selected.',
  'errors.key.locked':
    "The system's keyring doesn't give out your OpenRouter key. Unlock the keyring and refresh the credits, or save the key again.",
  'generation.guard.paused': 'Generation is paused.',
  'generation.guard.closing': 'The studio was closed before this was sent.',
  'generation.guard.catalogue_empty': 'The model catalogue has not synced yet. Refresh models in Settings.',
  'generation.guard.insufficient_balance':
    'The OpenRouter account does not have enough credit for this generation.',
  'generation.guard.key_limit': [
    'The spending limit of the active OpenRouter key does not cover this generation.',
    'insufficient_key_limit',
  ],
  'generation.guard.media_folder_unwritable':
    'The output folder cannot be written to ({reason}). Reconnect the drive, free up space, or choose another output folder in Settings.',
  'errors.model.required': 'Model is required.',
  'errors.model.none': 'No model was given.',
  'errors.model.unknown': 'Model "{name}" is not in this device\'s catalogue.',
  'errors.model.off': 'Model "{name}" is switched off in Settings.',
  'errors.model.format': 'Model "{name}" cannot output {wanted}. It supports: {offered}.',
  'errors.model.noReferences':
    'Model "{name}" has no saved reference-image support. Refresh models in Settings.',
  'errors.model.references': 'Model "{name}" takes at most {max} reference image(s); {count} were selected.',
  'errors.model.gone': 'That model is no longer available.',
  'errors.model.unavailable': 'That image model is not available.',
  'errors.model.lastOne': 'At least one model must stay enabled.',
  'errors.requestLimit': 'Request limit reached: {count} generations per {minutes} minutes.',
  'errors.key.empty': 'API key cannot be empty.',
  'errors.key.tooLong': 'API key is too long.',
  'errors.key.characters': 'API key contains characters that no key has.',
  'errors.key.noSecureStorage':
    'Secure storage is not available on this system. API keys cannot be saved until it is enabled.',
  'errors.key.changed': 'The active account changed during refresh.',
  'errors.account.key': 'Unexpected key response from OpenRouter.',
  'errors.account.credits': 'Unexpected credits response from OpenRouter.',

  // Pictures on order.
  'errors.referenceMissing': 'Reference file not found: {name}',
  'errors.reference.invalid': 'Invalid reference file: {name}',
  'errors.reference.unavailable': 'Reference image unavailable: {name}',
  'errors.reference.tooMany': 'Maximum {max} reference images are allowed.',
  'errors.reference.attachment': 'Failed to read attachment "{name}": {reason}',
  'errors.reference.unsupported':
    '{model} has no saved reference-image support. Refresh its OpenRouter metadata in the backend.',
  'errors.reference.limit': '{model} supports at most {max} reference image(s), but {count} were selected.',
  'errors.picture.none': 'OpenRouter returned no image data.',
  'errors.picture.noneReturned': 'No image returned.',
  'errors.picture.incomplete': 'The image arrived incomplete.',
  'errors.picture.kept': '{reason} The image was paid for, so it was saved to {path} instead.',
  'errors.picture.lost': 'Generation lost: app was restarted before completion.',
  'errors.picture.waitedTooLong': 'Timed out while waiting for result',
  'errors.picture.format': '{model} does not support {wanted} output. Supported formats: {offered}.',
  'errors.picture.inProgress': 'Cannot delete while generation is in progress.',
  'errors.picture.removed': 'Already removed.',
  'errors.picture.download': 'Failed to download image: {reason}',
  'errors.picture.downloadEmpty': 'Failed to download image: empty body',
  'errors.picture.downloadTooLarge': 'Failed to download image: it is larger than 100 MB.',
  'errors.emptyReply': 'OpenRouter returned an empty response',
  'errors.tokenBudget':
    'The model used its entire token budget without returning an answer (finish_reason: length).',
  'errors.connectionLost': 'Connection lost before the answer was complete.',
  'errors.timeout': 'Request timed out after {seconds}s',
  'errors.recipeName': 'Name is required.',
  'settings.logs.failed': 'Failed to load log.',
  'library.failed': 'Failed to load files',
  'errors.promptRequired': 'Prompt is required.',
  'errors.enrichment': 'The enrichment reply was incomplete. Try again.',
  'errors.mockup.notJson': 'The analyzer did not return valid JSON.',
  'errors.mockup.missingScene': 'The analyzer did not return a scene for every slot.',
  'errors.mockup.imageRequired': 'An image is required.',
  'errors.mockup.noAnalyzer': 'Mockup analyzer task is not configured.',

  // Brands.
  'brands.errors.interrupted': 'Generation was interrupted when the app closed.',
  'brands.errors.allImagesFailed': 'All moodboard images failed to generate.',
  'brands.errors.lowBalanceImage': 'insufficient_image_balance',
  'brands.refine.changedMeanwhile':
    'The brand changed while refining. Please try again with the latest version.',
  'errors.brand.name': 'Brand name is required.',
  'errors.brand.realName': 'Give the brand a real name.',
  'errors.brand.description': 'The company description needs at least {min} characters.',
  'errors.brand.busy': 'Brand generation is already in progress.',
  'errors.brand.stepBalance':
    'Not enough OpenRouter credit: this step needs about {count} tokens. Top up and try again.',
  'errors.brand.wait': 'Wait for brand generation to finish.',
  'errors.brand.waitToRefine': 'Wait for brand generation to finish before refining.',
  'errors.brand.notGuided': 'This brand has no guided build in progress.',
  'errors.brand.nothingToRetry': 'There is no failed brand generation to retry.',
  'errors.brand.notBuilt': 'This brand has not been built yet.',
  'errors.brand.noPalette': 'The brand has no palette yet.',
  'errors.brand.instruction': 'An instruction is required.',
  'errors.brand.identity': 'The identity model did not return the brand summary and visual direction.',
  'errors.brand.foundation':
    'The identity model returned an incomplete foundation ({colors} colors, {fonts} fonts).',
  'errors.brand.productDescription': 'The analysis returned no description.',
  'errors.brand.textFailed': 'Brand text generation failed.',
  'errors.board.waitForNew': 'Wait for the new board to appear.',
  'errors.board.imageBusy': 'That image is already being generated.',
  'errors.board.nothingToRedo': 'There are no moodboard images to redo.',
  'errors.board.waitForImages': 'Wait for the current images to finish.',
  'errors.board.started': 'The moodboard is already being made.',
  'errors.board.prompt': 'Write what you want to generate.',
  'errors.board.count': 'Choose between 1 and 8 images.',
  'errors.board.patternGone': 'The pattern of this packshot is no longer available.',
  'errors.board.noPattern': 'The packshot has no pattern reference.',
  'errors.board.patternUnfit': 'This model cannot take the pattern as a reference.',
  'errors.board.productGone': 'The product photo of this image is no longer in the library.',
  'errors.board.productUnfit': 'This model cannot take the product photo as a reference.',
  'errors.board.styleFailed': 'Could not apply the brand style: {reason}',
  'errors.board.moreFailed': 'Could not explore more directions: {reason}',
  'errors.board.platformUnwritten': 'Could not write the creative platform: {details}',
  'errors.board.directionsUnwritten': 'Could not write directions for {department}: {details}',
  'errors.logo.failed': ['Logo generation failed.', 'Logo generation failed. Try again.'],
  'errors.logo.concept': 'The logo model did not return a usable concept.',
  'errors.logo.conceptAndIntent': 'The logo model did not return a usable concept and intent.',
  'errors.logo.threeConcepts': 'The logo model did not return three usable concepts.',
  'errors.logo.changed': 'The logo was changed while a new one was drawn.',
  'errors.logo.buildFirst': 'Finish the brand build before generating another logo.',
  'errors.logo.gone': 'That logo is no longer available.',
  'errors.logo.uploadIncomplete': 'The uploaded logo is incomplete.',
  'errors.logo.unavailable': 'That logo is not available.',
  'errors.logo.noRetry': 'That logo cannot be retried.',
  'errors.logo.select': 'Select a logo before continuing.',
  'errors.logo.selectedGone': 'The selected logo is not available.',
  'errors.logo.notReady': 'Logo selection is not ready.',
  'errors.logo.rounds': '{count} rounds of logos have already been generated. Pick one or upload your own.',
  'errors.palette.noReroll': 'The palette is not ready to reroll.',
  'errors.palette.rounds':
    'Four palette proposals have already been generated. Edit the brief or accept one.',
  'errors.palette.notReady': 'The palette is not ready for selection.',
  'errors.palette.select': 'Select a palette before continuing.',
  'errors.pattern.keepOne': 'Keep a pattern first.',
  'errors.pattern.packshots': 'Could not prepare the pattern packshots.',
  'errors.pattern.notReadyToChoose': 'The patterns are not ready to choose.',
  'errors.pattern.notReady': 'The patterns are not ready.',
  'errors.pattern.export': 'Could not export the pattern.',
  'errors.pattern.colors': 'The pattern needs a background and at least one colour.',
  'errors.pattern.save': 'Could not save the pattern.',
  'errors.pattern.tooMany': 'This brand already has too many pattern versions.',
  'errors.inspiration.analyse': 'Analyse the inspiration images first.',
  'errors.inspiration.describe': 'Describe the style before accepting it.',
  'errors.inspiration.add': 'Add inspiration images first.',
  'errors.inspiration.noDescription': 'The analysis returned no style description.',
  'errors.inspiration.accept':
    'Accept the style of the inspiration images first: the app shows it on the Brief step.',
  'errors.inspiration.gone': 'The inspiration images are no longer in the library.',
  'errors.refine.unreadable': 'The model returned an unreadable response.',
  'errors.refine.noReason': 'The model did not explain its recommendation.',
  'errors.refine.illustration': 'The model returned incomplete illustration rules.',
  'errors.refine.palette': 'The model returned an invalid palette.',
  'errors.refine.fonts': 'The model returned incomplete font options.',
  'errors.refine.direction': 'The model did not return an updated creative direction.',
  'errors.refine.platform': 'The model did not return a complete creative platform.',
  'errors.refine.summary': 'The model did not return an updated brand summary.',
  'errors.brandbook.unreadable': 'The model returned unreadable brandbook copy.',
  'errors.brandbook.incomplete': 'The model returned incomplete brandbook copy.',
  'errors.brandbook.instruction': 'Say what to change on the page.',
  'errors.brandbook.tooLarge': 'The page is too large to edit.',
  'errors.brandbook.noRoom':
    'The model ran out of room before the page was complete. Ask for a smaller change.',
  'errors.brandbook.unusable': 'The model returned a page that could not be used. Try again.',

  // Posts.
  'social.interrupted': 'Interrupted: the app was closed while this was running.',
  'errors.post.busy': 'This post is already being worked on.',
  'errors.post.stillBusy': 'This post is still being worked on.',
  'errors.post.wait': 'This post is being worked on. Wait for it to finish.',
  'errors.post.otherBrand': 'That folder belongs to another brand.',
  'errors.post.notStored': 'The post could not be stored.',
  'errors.post.layoutNotStored': 'The layout could not be stored.',
  'errors.post.layoutEmpty': 'The layout has nothing in it.',
  'errors.post.noLayout': 'The model returned an empty layout.',
  'errors.post.emptied': 'The model returned a post with nothing in it.',
  'errors.post.emptyReview': 'The review left nothing of the post.',
  'errors.post.pictureUnfinished': 'This picture was never finished.',
  'errors.post.roomFor':
    'A post can hold {max} pictures, and there is room for {free} more. You chose {count}.',
  'errors.post.noRoom': 'A post can hold {max} pictures, and there is no room for more. You chose {count}.',
  'errors.post.folderName': 'Name the folder.',
  'errors.post.pickBrand': 'Pick a brand.',
  'errors.post.referenceChanged': 'The primary post changed. Please try again with a fresh reference.',
  'errors.post.noNewFormats': 'No new formats to add.',
  'errors.post.notWritten': 'The first format has not been written yet.',
  'errors.post.waitForPictures': 'Wait for the pictures to finish.',
  'errors.post.picturesUnreadable': 'Cannot adapt a post with unreadable pictures.',
  'errors.post.pictureUnreadable':
    'A post image could not be read. Replace the missing image before refining the post.',
  'errors.post.needsPictures': 'A style or a character needs picture generation turned on.',
  'errors.post.pictureFailed': 'The picture could not be drawn.',
  'errors.post.layoutFailed': 'The format could not be laid out.',
  'errors.post.refineFailed': 'The post could not be refined.',
  'errors.post.instruction': 'Say what to change.',
  'errors.post.oneFormat': 'Attach new pictures to one format at a time.',
  'errors.post.notLaidOut': 'This format has not been laid out yet.',
  'errors.post.nothingLaidOut': 'No laid-out format to export.',
  'errors.post.formatWaits': 'The {format} format is still waiting for its pictures.',
  'errors.post.imagePlan': 'The model returned an unreadable image plan.',
  'errors.post.noPictureIdea': 'The model did not describe a picture to draw.',
  'errors.post.noBackground': 'The model did not choose an image background treatment.',
  'errors.post.references':
    'This image model takes at most {max} reference image(s); the style and character need {count}. Pick another model.',
  'errors.post.styleNotReady': 'That style is not ready.',
  'errors.post.nothingToCopy': 'Nothing to copy.',
  'errors.format.unknown': 'Unknown format.',
  'errors.format.keepOne': 'Keep at least one format on.',
  'errors.format.size': 'Width and height must be between {min} and {max} px.',
  'errors.format.ratio': 'The ratio cannot exceed {max}:1.',
  'errors.format.name': 'Name the format.',
  'errors.format.tooMany': 'You can have at most {max} custom formats. Delete one before adding another.',
  'errors.render.notStarted': 'The post renderer did not start.',
  'errors.render.tooLong': 'The post renderer timed out.',
  'errors.render.symbolTooLong': 'Cutting the logo symbol timed out.',
  'errors.render.closed': 'The post renderer closed.',
  'errors.render.empty': 'The post renderer returned an empty picture.',
  'errors.render.size': 'The post renderer returned {across} × {down} pixels instead of {width} × {height}.',
  'errors.render.failed': 'The post renderer failed to load ({reason}).',

  // Characters and styles.
  'characters.interrupted': 'Generation interrupted. Retry to continue.',
  'errors.character.refinement': 'Describe the refinement in 1–2000 characters.',
  'errors.character.nothingFailed': 'No failed generation to retry.',
  'errors.character.busy': 'This character is still being generated.',
  'errors.character.incomplete':
    'The character description is incomplete. Retry before generating references.',
  'errors.character.sheets': 'Both reference sheets are required.',
  'errors.character.nothingPending': 'No pending character generation.',
  'errors.character.model':
    'Enable a top graphics model supporting JPEG and at least {count} reference images.',
  'errors.character.modelGone': 'The selected top model is no longer available.',
  'errors.character.nameTaken': 'A character with this name already exists.',
  'errors.character.finishFirst': 'Finish the first version before refining it.',
  'errors.character.wait': 'Wait for generation to finish.',
  'errors.character.onePerScene': 'Use one character per scene for now.',
  'errors.character.conflict': 'The selected character conflicts with the mention in the prompt.',
  'errors.character.noSheets': 'This character does not have a completed reference pair yet.',
  'errors.character.name': 'Use a unique name, 1–50 letters, numbers, spaces, hyphens or underscores.',
  'errors.character.faces': 'Use at most {max} face references.',
  'errors.character.items': 'Use at most {max} item references.',
  'errors.character.role': 'Choose the role of each item reference.',
  'errors.character.raster': 'Use a raster reference image.',
  'errors.character.slots':
    'The character needs 2 reference slots. Remove other references (10 maximum in total).',
  'errors.character.noImage': 'No character image returned.',
  'errors.character.noDetails': 'The model returned no character details. Retry.',
  'styles.errors.interrupted': 'interrupted',
  'errors.style.palette': 'The analysis returned no palette.',
  'errors.style.directive': 'The analysis returned no style directive.',
  'errors.style.sheet': 'The analysis returned an incomplete style sheet.',
  'errors.style.busy': 'This style is still being built.',
  'errors.style.noModel': 'No image model that accepts reference images is enabled.',
  'errors.style.images': 'At least {min} images are required.',

  // Photos.
  'errors.photo.library': 'Select a library image.',
  'errors.photo.rasterFromLibrary': 'Select a raster image from the library.',
  'errors.photo.raster': 'Select a raster image.',
  'errors.photo.history': 'Edit history is unavailable.',
  'errors.photo.model': 'Select an enabled model that accepts two image references.',
  'errors.photo.references':
    'This edit needs {count} images (original, region map and references), but the model accepts {max}. Choose another model or remove a reference.',
  'errors.photo.base': 'Base version is unavailable.',
  'errors.photo.blend': 'The picture could not be blended into the photo.',
  'errors.photo.vector': 'The model returned a vector image.',
  'errors.photo.unavailable': 'Image is unavailable.',
  'errors.photo.busy': 'An edit is already processing.',
  'errors.photo.wait': 'An edit is still processing.',
  'errors.photo.interrupted': 'Generation interrupted. Check the generation log before trying again.',
  'errors.photo.resultElsewhere': 'This result already belongs to another version.',
  'errors.photo.emptySpace': 'Select the empty space to fill.',
  'errors.photo.regionTooSmall': 'Region is too small.',
  'errors.effect.noGraphics': 'WebGL2 is not available.',
  'errors.effect.undrawn': 'Could not draw the picture.',
  'errors.effect.unencoded': 'Could not encode the result.',
  'errors.effect.unreadable': 'The drawing could not be read.',
  'errors.effect.shader': 'Shader compile failed.',
  'errors.effect.tooLarge': 'Image too large.',
  'errors.grade.busy': 'The assistant is still working on the last request.',
  'errors.grade.photoGone': 'This photo is no longer in the library.',
  'errors.grade.noAnswer': 'The AI gave no answer. Try again.',
  'errors.grade.pickPhoto': 'Pick a photo from the library first.',
  'errors.grade.describe': 'Describe the look you want.',
  'errors.grade.unreadable': 'The AI answer could not be read. Try again.',
  'errors.preset.nameTaken': 'Another preset already has this name.',
  'errors.preset.tooMany': 'You can keep up to {max} presets. Delete one to save a new one.',
  'errors.preset.name': 'Give the preset a name of 1 to {max} characters.',

  // Packs.
  'errors.pack.unreadable': 'That file is not a readable zip archive.',
  'errors.pack.newer': 'This pack was made by a newer version of the app.',
  'errors.pack.not.brand': 'Not a brand pack.',
  'errors.pack.not.style': 'Not a style pack.',
  'errors.pack.not.character': 'Not a character pack.',
  'errors.pack.not.post': 'Not a post pack.',
  'errors.pack.noManifest.brand': 'Not a brand pack (no manifest.json).',
  'errors.pack.noManifest.style': 'Not a style pack (no manifest.json).',
  'errors.pack.noManifest.character': 'Not a character pack (no manifest.json).',
  'errors.pack.noManifest.post': 'Not a post pack (no manifest.json).',
  'errors.pack.tooLargeFor.brand': 'That file is too large to be a brand pack.',
  'errors.pack.tooLargeFor.style': 'That file is too large to be a style pack.',
  'errors.pack.tooLargeFor.character': 'That file is too large to be a character pack.',
  'errors.pack.tooLargeFor.post': 'That file is too large to be a post pack.',
  'errors.pack.manifest': 'The pack manifest is corrupted.',
  'errors.pack.incomplete': 'The pack is incomplete, missing {names}.',
  'errors.pack.missingFile': 'The pack is missing {name}.',
  'errors.pack.lacks': 'The pack is incomplete — missing {names}.',
  'errors.pack.damagedFile': '{name} is corrupted (checksum mismatch).',
  'errors.pack.otherSize': '{name} is corrupted (size mismatch).',
  'errors.pack.unsafeName': 'The pack contains an unsafe file name: {name}',
  'errors.pack.twice': 'The pack declares {name} more than once.',
  'errors.pack.fileDetails': 'Invalid media metadata for {name}.',
  'errors.pack.limits': 'The pack exceeds the media limits.',
  'errors.pack.duplicates': 'The pack contains duplicate entries or exceeds the unpacking limits.',
  'errors.pack.tooLarge': 'The pack is too large.',
  'errors.pack.tooManyFiles': 'The pack contains too many files.',
  'errors.pack.fileList': 'The pack has no file list.',
  'errors.pack.fileCount': 'The pack contains an unexpected number of files.',
  'errors.pack.unwritable': 'Cannot write {name} to the media folder.',
  'errors.pack.noBrand': 'The pack does not contain a brand.',
  'errors.pack.noBrandName': 'Brand pack has no brand name.',
  'errors.pack.noStyle': 'The pack does not contain a style.',
  'errors.pack.noCharacter': 'The pack does not contain a character.',
  'errors.pack.social': 'The pack has an invalid social section.',
  'errors.pack.format': 'The pack has an invalid custom format.',
  'errors.pack.formatSize': 'The pack has invalid custom format dimensions.',
  'errors.pack.post': 'The pack has an invalid post.',
  'errors.pack.layout': 'The pack has an invalid layout.',
  'errors.pack.unsafeImage': 'The pack has an unsafe image name.',
  'errors.pack.folder': 'The pack has an invalid folder.',
  'errors.pack.brandUnfinished': 'Only a finished brand can be exported. Wait for generation to complete.',
  'errors.pack.characterUnfinished': 'Only a finished character can be exported.',
  'errors.pack.styleUnfinished': 'Only a finished style can be exported.',
  'errors.pack.characterSheetGone': 'A character sheet image is missing from the media folder.',
  'errors.pack.styleSheetGone': 'The style sheet image is missing from the media folder.',
  'errors.pack.postsUnfinished': 'These posts are still generating. Export them once they finish.',
  'errors.pack.targetGone': 'Target brand not found.',
  'errors.pack.targetFolder': 'The folder does not belong to the target brand.',
  'errors.pack.destinationGone': 'The import destination no longer exists.',
  'errors.pack.pickAgain': 'Pick the post pack again.',
  'errors.pack.changed': 'The file changed since it was checked. Pick it again.',
  'errors.pack.pictureAbsent': 'Image missing from the imported pack.',
  'errors.pack.pictureGone': 'Image file was missing at export.',

  // The maker's service, updates, the system.
  'errors.maker.none': 'This build of Lunet knows no service of its maker.',
  'errors.maker.unsigned': 'This build cannot send signed requests.',
  'errors.maker.models': 'Models request failed ({status}).',
  'errors.maker.modelsUnexpected': 'Unexpected models response.',
  'errors.maker.recipes': 'Recipes request failed ({status}).',
  'errors.maker.recipesUnexpected': 'Unexpected recipes response.',
  'errors.maker.versions': 'App versions request failed ({status}).',
  'errors.maker.versionsUnexpected': 'Unexpected app-versions response.',
  'errors.maker.feedback': 'Feedback request failed ({status}).',
  'errors.maker.feedbackEmpty': 'Feedback is empty.',
  'errors.maker.request': 'Request failed ({status}).',
  'errors.maker.emailEmpty': 'Email is empty.',
  'errors.unreadableAnswer': 'The {label} answer was not valid JSON (status {status}).',
  'errors.fonts.status': 'Google Fonts API responded {status}',
  'errors.fonts.none': 'Google Fonts API returned no families',
  'errors.update.unpack': 'The update could not be unpacked. {details}',
  'errors.update.tooLarge': 'The update is larger than it can be.',
  'errors.update.otherFile': 'The update is not what its maker signed.',
  'errors.update.notSigned': 'The update is not signed by its maker.',
  'errors.update.noArchive': 'The update feed answered without an archive.',
  'errors.update.status': 'The update feed answered with status {status}.',
  'errors.update.unreachable': 'The update feed could not be reached: {code}',
  'errors.update.unreadable': 'The update feed could not be understood.',
  'errors.update.otherSystem': 'The update is meant for another system.',
  'errors.system.connectionLost': 'The connection to the studio was lost.',
  'errors.system.tooLarge': 'This is too large to be handed over.',
  'errors.system.onlyHttps': 'Only https links are allowed.',
  'errors.system.noProgram': 'This system has no program to open it.',
  'errors.system.clipboard': 'The clipboard could not be written.',
  'errors.system.noDialog': 'The system could not show a dialog.',
  'errors.system.couldNotOpen': 'The system could not open it.',
  'errors.system.claudeNeeded':
    'This needs Claude Desktop. Once it is installed, open this file with it: {path}',
  'errors.system.claudeNotOpened': 'Claude Desktop could not be opened.',

  // On a canvas.
  'errors.noSettingsConnected': 'No settings connected (link a Prompt settings node)',
  'errors.strayedSplitter':
    'A splitter leads to the wrong port: wire its settings to “Settings”, its images to “References”',
  'errors.generationsPaused': 'Generations paused.',
  'errors.noJobId': 'No job id returned.',
  'errors.generationFailed': 'Generation failed',
  'errors.fileNotLoaded': 'Failed to load {name}',
  'errors.wiredPictureFailed':
    'A connected image is not there, so nothing was ordered. Run again to go on without it.',
  'errors.removedMeanwhile': 'Nothing was ordered: a node was removed in the meantime.',
  'characterNode.oneCharacter': 'You can attach only one character to a prompt.',
  'characterNode.notReady': "This character isn't ready yet.",
  'styleNode.oneStyle': 'You can attach only one style to a prompt.',
  'styleNode.notReady': "This style isn't ready yet.",
  'orchestrate.globals.oneBrand': 'Choose one brand for this prompt to keep its visual direction consistent.',
} as const satisfies Record<string, string | readonly string[]>

/**
 * The keys come straight from the table, so a line added there can be used at once, and one taken
 * away turns its uses into compile errors. The table must keep `as const`: the types below read
 * the sentences themselves, and a plain `string` would hide the names in braces. Keys need not
 * begin with "errors."; 'imageTile.missing' and 'generation.guard.paused' are failures too.
 */
export type FailureKey = keyof typeof FAILURES

/**
 * The wording in use now: the entry itself, or the first item where the entry is a list. Older
 * wordings are left out here, so they have no say in which values a caller must give. For a union
 * of keys with plain string entries this gives the union of their sentences, so a key picked from
 * several sentences without values still needs no second argument.
 */
type Sentence<Key extends FailureKey> = (typeof FAILURES)[Key] extends readonly [infer First, ...unknown[]]
  ? First
  : (typeof FAILURES)[Key]
/**
 * Collects the names in braces as a union, one per step: the text up to the first opening brace is
 * skipped, the name is taken, and the remainder goes through the same type again. 'Request limit
 * reached: {count} generations per {minutes} minutes.' gives 'count' | 'minutes'. This type takes
 * whatever stands between braces, while `piecesOf` splits only at letters, digits and underscores,
 * so names must keep to those characters for the two to agree.
 */
type Placeholder<Text> = Text extends `${string}{${infer Name}}${infer Rest}`
  ? Name | Placeholder<Rest>
  : never
/**
 * The arguments after the key, as a tuple, so that their number depends on the sentence. No names
 * give an empty list: `failure('errors.noJobId')` takes nothing more. Otherwise one object is
 * required with a value under each name, as in `failure('errors.fileNotLoaded', { name })`. A
 * forgotten or misspelt name is therefore found by the compiler; there is no check while the
 * program runs.
 */
type Values<Key extends FailureKey> = [Placeholder<Sentence<Key>>] extends [never]
  ? []
  : [values: Record<Placeholder<Sentence<Key>>, string | number>]

/** The error to throw where the cause is known. */
export function failure<Key extends FailureKey>(key: Key, ...values: Values<Key>): Error {
  // The error carries the sentence as its message and nothing else; the key isn't attached.
  // `isFailure` and `recogniseFailure` must find it again from the words, so code that passes the
  // message on has to leave it unchanged. A prefix or a trimmed full stop is enough to make a
  // sentence without values unrecognisable.
  return new Error(failureSentence(key, ...values))
}

/** The sentence alone, for answers and records. */
export function failureSentence<Key extends FailureKey>(key: Key, ...[values]: Values<Key>): string {
  // For a sentence without names the list of values is empty and `values` is undefined. The empty
  // object stands in for it, and nothing is looked up in it, because such a sentence consists of a
  // single piece of text.
  const given: Record<string, string | number> = values ?? {}
  // Even pieces are fixed text and odd ones are names to be replaced: 'Model download failed (HTTP
  // {status}).' with status 404 becomes 'Model download failed (HTTP 404).'. The wording is split
  // before the values go in, so braces inside a value stay as they are. `join` writes numbers as
  // plain digits and would leave a gap for an undefined value. New sentences use the first
  // wording, so an entry that is a list must not be empty.
  return piecesOf(failureWordings(key)[0]!)
    .map((piece, index) => (index % 2 === 0 ? piece : given[piece]))
    .join('')
}

/** What `failure` was called with, read from its sentence; null for words that aren't the studio's own. */
export function recogniseFailure(
  sentence: string,
): { key: FailureKey; values: Record<string, string> } | null {
  // Built on the first call and kept from then on. The table doesn't change while the program
  // runs, so the result never has to be renewed, and a program that recognises nothing doesn't pay
  // for splitting and sorting.
  recognisers ??= makeRecognisers()
  // Exact sentences come before patterns, and not just for speed. 'Failed to download image: empty
  // body' is a sentence of its own, but it also fits 'Failed to download image: {reason}'. Looked
  // up here, it gives 'errors.picture.downloadEmpty'; with the patterns first it would come back
  // as the general failure with "empty body" as its reason. The comparison is literal: capitals,
  // spaces and punctuation count.
  const key = recognisers.whole.get(sentence)
  // The sentence had no names, so there are no values to hand back. The empty object spares
  // callers a special case: they can pass `values` on to a translation either way.
  if (key) return { key, values: {} }
  // The first pattern that fits is the answer and later ones aren't tried. Where a sentence fits
  // several, the order laid down in `makeRecognisers` decides, so this list must not be walked in
  // another order.
  for (const { key: candidate, pieces } of recognisers.withValues) {
    // Null means that this pattern doesn't fit, which is the usual case on the way through the
    // list. Each candidate is tried from scratch; nothing found for one is carried over to the
    // next.
    const values = valuesBetween(pieces, sentence)
    // An object counts as true even if a value in it is an empty string, so a sentence built with
    // an empty name is still recognised. Its values are text in any case: a `count` given as the
    // number 3 comes back as '3'.
    if (values) return { key: candidate, values }
  }
  // Words that fit no wording, such as a message from a library that the table doesn't list, end
  // here. Null lets the caller tell them apart from the studio's own sentences and show them as
  // they are. An empty text ends here as well, since each pattern has some fixed text that it must
  // contain.
  return null
}

/** Whether the words tell of this failure, in any of its wordings. */
export function isFailure(words: string | null | undefined, key: FailureKey): boolean {
  // Null and undefined are no failure, so an optional field of a record can be passed in directly.
  // The question is whether this key is the one recognised, not whether the words could also fit
  // its pattern: 'Failed to download image: empty body' is true for 'errors.picture.downloadEmpty'
  // and false for 'errors.picture.download'. An older wording counts like the current one, so
  // 'database is locked' is true for 'errors.disk.busy'.
  return words != null && recogniseFailure(words)?.key === key
}

/** The same for a query: all that records may hold of a sentence without values. */
export function failureWordings(key: FailureKey): readonly string[] {
  // The wider type covers both shapes an entry can have, one sentence or a list of wordings, so
  // that the check below can tell them apart for whichever key comes in.
  const entry: string | readonly string[] = FAILURES[key]
  // Callers get a list in both cases, with the current wording first and older ones behind it;
  // `failureSentence` and `failureCatalogue` rely on that order when they take item 0. A query for
  // 'errors.logo.failed' has to look for both of its sentences, while 'errors.noJobId' gives a
  // list of one. Wordings with values come back with their names still in braces, so they don't
  // equal a recorded sentence.
  return typeof entry === 'string' ? [entry] : entry
}

/** The sentences as the English catalogue takes them. */
export function failureCatalogue(): Record<FailureKey, string> {
  // Names in braces stay in the sentences, to be filled in by whoever translates:
  // 'errors.localModel.failed' gives 'Model download failed (HTTP {status}).'. Older wordings are
  // left out, because they serve to recognise records and not to be shown. `Object.fromEntries`
  // forgets which keys it was given, hence the cast, which holds because the entries are made from
  // all keys of the table. Each call builds a new object.
  return Object.fromEntries(failureKeys().map((key) => [key, failureWordings(key)[0]])) as Record<
    FailureKey,
    string
  >
}

/**
 * The table turned round, from words to key. It is kept in two halves because a sentence without
 * values can be looked up directly, while one with values has to be compared pattern by pattern.
 */
interface Recognisers {
  /**
   * Full sentence to key, with older wordings beside the current ones: both 'database is locked'
   * and the sentence now used for it lead to 'errors.disk.busy'. A map holds one key per sentence,
   * so no two keys may share a wording without values. If they did, the later one in the table
   * would win and `isFailure` would be false for the earlier.
   */
  whole: Map<string, FailureKey>
  /** The wordiest first: a sentence can fit a general one too. */
  withValues: { key: FailureKey; pieces: string[] }[]
}

/**
 * Undefined until `recogniseFailure` is first called. It is shared by all later calls, which only
 * read it; neither the map nor the sorted list may be changed by them.
 */
let recognisers: Recognisers | undefined

/**
 * Splits each wording once and sorts it into one of the two halves by its number of pieces: a
 * single piece means no values, more than one means a pattern. The work is done for the whole
 * table at a time, so later calls have only the comparing left.
 */
function makeRecognisers(): Recognisers {
  // One item for each wording rather than each key, so an entry with three wordings, such as
  // 'errors.disk.damaged', yields three that share a key. An older wording with values becomes a
  // pattern of its own and hands back the names written in it. When such a sentence is reworded,
  // the names should therefore stay the same, or old records yield values that the current
  // sentence has no place for.
  const all = failureKeys().flatMap((key) =>
    failureWordings(key).map((wording) => ({ key, wording, pieces: piecesOf(wording) })),
  )
  // Counts the characters that a sentence must contain to fit. Names stand at odd positions and
  // are left out, as their length says nothing about how particular the pattern is: 'The pack is
  // missing {name}.' counts 20 + 1 = 21, whatever the name is called.
  const fixedLength = (pieces: string[]) => pieces.filter((_piece, index) => index % 2 === 0).join('').length
  // More fixed text means a more particular pattern, so those are tried first. Take 'Failed to
  // download image: timeout The image was paid for, so it was saved to /a.png instead.' It fits
  // 'errors.picture.kept' with 44 + 9 = 53 fixed characters and 'errors.picture.download' with 26.
  // The first is tried earlier and finds the path; the other would swallow everything after the
  // colon as its reason. Patterns of equal length keep the order of the table, because the sort is
  // stable.
  return {
    whole: new Map(all.filter(({ pieces }) => pieces.length === 1).map(({ wording, key }) => [wording, key])),
    withValues: all
      .filter(({ pieces }) => pieces.length > 1)
      .toSorted((one, other) => fixedLength(other.pieces) - fixedLength(one.pieces)),
  }
}

/**
 * Each value ends where the next piece of the sentence first begins, the last one where the sentence's end does. So a
 * value may hold anything, and even a long text is read only once.
 */
function valuesBetween(pieces: string[], sentence: string): Record<string, string> | null {
  // `rest` holds a name and the text after it in turn, so its length is even. It must not be
  // empty: only wordings with at least one value may be passed in, which `makeRecognisers` ensures
  // by keeping single pieces out of `withValues`. For a wording that begins with a value, such as
  // '{name} is corrupted (size mismatch).', `start` is an empty text.
  const [start = '', ...rest] = pieces
  // The last value has to stop here, just before the closing text. 'Model download failed (HTTP
  // 404).' has 33 characters and closes with the two characters ').', so `end` is 31 and the value
  // is what lies between 28 and 31. Where a wording ends with a value, the closing text is empty
  // and `end` is the length of the sentence.
  const end = sentence.length - rest.at(-1)!.length
  // Comparing both ends rules out most patterns before any searching, and it is what ties the
  // pattern to the whole sentence instead of a part of it. It doesn't show that the two ends lie
  // apart: in a short sentence they could share characters, which the check of positions in the
  // loop finds out. An empty beginning or end fits any sentence.
  if (!sentence.startsWith(start) || !sentence.endsWith(rest.at(-1)!)) return null
  // Filled as the loop goes on and given out only if all values are found. A pattern that fails
  // halfway returns null, so no half-filled result gets out.
  const values: Record<string, string> = {}
  // Where the next value begins. It only moves forward, which keeps the reading to one pass
  // however long a value is.
  let from = start.length
  // One round per value, hence steps of two. 'Request limit reached: 30 generations per 10
  // minutes.' has 53 characters, the opening text 23 and the closing text 9, so `end` is 44. Round
  // one finds ' generations per ' at 25, takes 23 to 25 as `count`, and moves on by 17 to 42.
  // Round two is the last and takes 42 to 44, '10', as `minutes`.
  for (let index = 0; index < rest.length; index += 2) {
    // `next` is the text that separates this value from the following one. A wording must have
    // some text between two values: with none, the search would succeed at once at `from`, the
    // first value would come out empty and the second would get everything.
    const [name = '', next = ''] = rest.slice(index)
    // The last value runs up to `end` instead of to the first match, so it may contain the closing
    // text itself. In 'The pack is missing logo.v2.png.' the name is 'logo.v2.png', whereas a
    // search for the full stop would stop at 'logo'. Earlier values do end at the first match: if
    // one contains the separating text, it is cut there and the remainder falls to the next value.
    const to = index + 2 < rest.length ? sentence.indexOf(next, from) : end
    // A separator that isn't found gives -1, which is less than `from`. One found beyond `end`
    // belongs to the closing text and doesn't count. In the last round `end` lies before `from` if
    // the opening text or a separator reaches into the closing one. Giving up at once is right,
    // because the first match leaves the most room for what follows: if that fails, no later match
    // could do better.
    if (to < from || to > end) return null
    // With `from` equal to `to` the value is an empty string, which is accepted. A name used twice
    // in one wording would keep only its last value, and nothing checks that both were the same,
    // so each name should stand once in a sentence.
    values[name] = sentence.slice(from, to)
    // Steps over the separator as well, so that it becomes part of neither value and the next
    // search can't find it again.
    from = to + next.length
  }
  // Reached only when each value had its place, so the result has an entry for every name in the
  // wording.
  return values
}

/** Fixed texts and names of values in turn, beginning and ending with a text. */
function piecesOf(wording: string): string[] {
  // The brackets around `\w+` matter: `split` keeps what they capture, so the names stay in the
  // list. A wording with n values gives 2n + 1 pieces, and the even positions are text even where
  // that text is empty: '{name} is corrupted (size mismatch).' becomes '', 'name', ' is corrupted
  // (size mismatch).'. `failureSentence`, `fixedLength` and `valuesBetween` all count on this
  // alternation. A word in braces is read as a name wherever it stands; there is no way to write
  // it as plain text.
  return wording.split(/\{(\w+)\}/)
}

/**
 * The keys in the order of the table. That order shows in two places: patterns with equally much
 * fixed text are tried in it, and of two equal sentences the map keeps the later key.
 */
function failureKeys(): FailureKey[] {
  // `Object.keys` is typed as plain strings, because an object may hold more than its type says.
  // The cast is true here, since the table is written out in full above and nothing is added to
  // it.
  return Object.keys(FAILURES) as FailureKey[]
}
