import { MAKER_EMAIL } from '#shared/maker/maker.ts'
import type { TermsDocument } from './terms-document.ts'

/** Section by section the same as the Polish document. A change of meaning needs a new `TERMS_VERSION`. */
export const englishTerms: TermsDocument = {
  title: 'Terms of use of Lunet (Vellumtide)',
  meta: 'Version 1.1, applies from 31 December 2026',
  sections: [
    {
      heading: '1. Who provides the application',
      blocks: [
        {
          type: 'p',
          text: `Lunet (also named Vellumtide) is provided by its maker, called “the Provider” below. You can reach the Provider by email at ${MAKER_EMAIL} and through the feedback form in the application.`,
        },
        {
          type: 'p',
          text: 'By ticking the box that accepts these terms you conclude an agreement with the Provider on using the application. If you do not accept them, you cannot use it.',
        },
        {
          type: 'p',
          text: 'You can open these terms in the settings of the application at any time and copy them there, for example to keep them or print them.',
        },
      ],
    },
    {
      heading: '2. What the application is, and what it is not',
      blocks: [
        {
          type: 'p',
          text: 'The application is a program that runs on your computer. It passes your requests (prompts, reference images and settings) to OpenRouter, an outside service that gives access to AI models, and receives the results.',
        },
        {
          type: 'p',
          text: 'The Provider runs no AI models and does not generate images for you. Your requests travel from your computer straight to OpenRouter and from there to the provider of the model you chose.',
        },
        {
          type: 'p',
          text: 'The files you create stay in the folder you chose on your computer. They go elsewhere only when you send them, for example as a reference for a generation or by switching on the upload to Google Drive.',
        },
        {
          type: 'p',
          text: 'So that an AI assistant on the same computer can work with the application, it runs a local control server. The server listens only on the loopback address of your computer and answers only requests that carry a secret token.',
        },
      ],
    },
    {
      heading: '3. Technical requirements',
      blocks: [
        {
          type: 'ul',
          items: [
            'a computer with a current version of Windows, macOS or Linux',
            'an installed browser of the Chromium family, such as Chrome, Edge or Chromium',
            'an internet connection for everything that uses AI models',
            'an account with OpenRouter, with credit and an API key of your own',
            'free disk space for your images and for the models that run on your computer',
          ],
        },
        {
          type: 'p',
          text: 'Some functions, such as cutting out backgrounds and upscaling, run on your computer. How fast they are depends on its performance.',
        },
      ],
    },
    {
      heading: '4. What you may do with the application',
      blocks: [
        {
          type: 'p',
          text: 'The Provider grants you a non-exclusive, non-transferable right to install the application and use it, privately and in your business, for as long as this agreement lasts.',
        },
        { type: 'p', text: 'This right does not allow you to:' },
        {
          type: 'ul',
          items: [
            'sell, rent or sublicense the application',
            'distribute changed versions of it or pass it off as your own',
            'get around its safeguards, spending limits or access controls',
            'take it apart or decompile it beyond what the law expressly permits',
            'use the Provider’s servers other than through the application',
          ],
        },
        {
          type: 'p',
          text: 'The names, logos and texts of the application and its recipes and presets remain the property of the Provider. You may use the recipes and presets freely in your own work.',
        },
        {
          type: 'p',
          text: 'The application contains components by other authors. Their own licences apply to them.',
        },
      ],
    },
    {
      heading: '5. Your OpenRouter account, API key and payments',
      blocks: [
        {
          type: 'p',
          text: 'To generate, you need an account of your own with OpenRouter. You conclude the agreement on it with OpenRouter, on OpenRouter’s terms. The Provider is not a party to it.',
        },
        {
          type: 'p',
          text: 'You pay for generations directly to OpenRouter, from the credit on your account. The Provider receives no part of it and never sees your payment details.',
        },
        {
          type: 'p',
          text: 'The prices shown in the application are estimates. What OpenRouter charges counts. A generation that has already been sent may be charged even if you close the application or do not use the result.',
        },
        {
          type: 'p',
          text: 'Your API key is stored encrypted, using the secure store of your operating system, and is sent only to OpenRouter. Keep it secret. Whoever has it can spend your credit.',
        },
        {
          type: 'p',
          text: 'You are responsible for what is spent with your key, including what an AI assistant does through the application at your request. We recommend setting a spending limit for the key in OpenRouter.',
        },
      ],
    },
    {
      heading: '6. Content from the Provider’s server',
      blocks: [
        {
          type: 'p',
          text: 'The application loads the list of models, recipes and presets, messages and information about new versions from the Provider’s server.',
        },
        {
          type: 'p',
          text: 'The Provider may change this content, for example when a model is no longer offered or a better one appears. A recipe may therefore give other results than before, or stop being available.',
        },
        {
          type: 'p',
          text: 'Messages tell you about the application: news, outages and important changes. You can dismiss them.',
        },
        {
          type: 'p',
          text: 'If the server cannot be reached, the application keeps working with the content it loaded last.',
        },
      ],
    },
    {
      heading: '7. Your content',
      blocks: [
        {
          type: 'p',
          text: 'Your prompts, reference images, brands and other materials remain yours. The Provider acquires no rights to them and has no access to them.',
        },
        {
          type: 'p',
          text: 'Use only materials that you have the right to use. This concerns above all other people’s works, trademarks and pictures of people.',
        },
        {
          type: 'p',
          text: 'What you attach to a request is sent to OpenRouter and to the provider of the model. Do not send confidential materials if their terms do not suit you.',
        },
        {
          type: 'p',
          text: 'Your files and data exist only on your computer. Back them up regularly: the Provider keeps no copy and cannot restore them.',
        },
      ],
    },
    {
      heading: '8. Results made by AI',
      blocks: [
        {
          type: 'p',
          text: 'The Provider claims no rights to the results you generate. Whether and how they are protected by copyright depends on the law of your country and on your own creative contribution.',
        },
        {
          type: 'p',
          text: 'AI models can be wrong. Results may be false, misleading, biased or surprising, and the same prompt can give a different result each time.',
        },
        {
          type: 'p',
          text: 'Results may resemble existing works, trademarks or real people. Check them before you publish them or use them commercially, especially logos and brand names.',
        },
        {
          type: 'p',
          text: 'Depending on the model, the provider and your account settings, prompts, references and results may be used for the further training of models. You can look this up and change it in your OpenRouter account.',
        },
        {
          type: 'p',
          text: 'In some cases the law requires you to label images made with AI. Seeing to it is up to you.',
        },
      ],
    },
    {
      heading: '9. Acceptable use',
      blocks: [
        { type: 'p', text: 'Do not use the application to create or spread content that:' },
        {
          type: 'ul',
          items: [
            'breaks the law or calls for breaking it',
            'sexualises minors or shows violence against them',
            'shows real people intimately, or in a false light, without their consent',
            'is meant to deceive, for example to impersonate somebody or to influence elections with false pictures',
            'incites hatred or violence against people or groups',
            'infringes other people’s copyright, trademarks or privacy',
          ],
        },
        {
          type: 'p',
          text: 'The rules of OpenRouter and of the provider of each model apply as well. They may refuse a request or block your account.',
        },
        {
          type: 'p',
          text: 'You are responsible for what you create and publish with the application.',
        },
      ],
    },
    {
      heading: '10. Data that the Provider receives',
      blocks: [
        {
          type: 'p',
          text: 'The Provider is the controller of the personal data described here. Your prompts, images, brands and API key are not part of it: they never reach the Provider.',
        },
        {
          type: 'p',
          text: 'Requests to the Provider’s server carry an identifier of your device and the version of the application. The identifier is derived from your computer and contains neither your name nor your address. It serves to deliver the content described in section 6 and to protect the server from abuse.',
        },
        {
          type: 'p',
          text: 'If the application fails, it may send a crash report: a technical description of the error, the version of the application and of the system. Keys, tokens, email addresses and the path of your home folder are removed first. The reports serve to find and mend faults.',
        },
        {
          type: 'p',
          text: 'Usage statistics are sent only with your consent. They hold how often functions are used, which models and options are chosen, and the identifier of the device. You can withdraw your consent in the settings at any time.',
        },
        {
          type: 'p',
          text: 'If you send feedback or ask for a call, the Provider receives what you wrote, including your email address if you gave it, and uses it to answer you.',
        },
        {
          type: 'p',
          text: 'The legal grounds are the performance of this agreement, the Provider’s legitimate interest in a working and secure application and, for usage statistics, your consent.',
        },
        {
          type: 'p',
          text: 'The data is kept for as long as its purpose requires and is then deleted. Companies that provide servers and crash reporting to the Provider may process it on the Provider’s behalf.',
        },
        {
          type: 'p',
          text: `You may ask for access to your data, for its correction, deletion, restriction or transfer, and object to its processing. Write to ${MAKER_EMAIL} and give the device identifier shown in the settings. You may also complain to the data protection authority of your country.`,
        },
      ],
    },
    {
      heading: '11. Availability, updates and changes of the application',
      blocks: [
        {
          type: 'p',
          text: 'The application depends on outside services such as OpenRouter. If they change or fail, functions may be limited or unavailable for a time.',
        },
        {
          type: 'p',
          text: 'The Provider publishes updates that mend faults, improve security or change functions. Install them: older versions may stop working with the outside services.',
        },
        {
          type: 'p',
          text: 'The Provider may change or remove functions for a good reason, such as technical progress, security or a change in the law. Files you have already made stay in your folder.',
        },
      ],
    },
    {
      heading: '12. Warranty and liability',
      blocks: [
        {
          type: 'p',
          text: 'The application is provided free of charge and as it is. The Provider takes care that it works well, but does not promise that it is free of faults or fit for a particular purpose.',
        },
        { type: 'p', text: 'As far as the law permits, the Provider is not liable for:' },
        {
          type: 'ul',
          items: [
            'the work, the prices and the decisions of OpenRouter, of model providers and of other outside services',
            'the content of generated results and what you do with them',
            'costs charged to your OpenRouter account',
            'the loss of files or data that you did not back up',
            'lost profits and other indirect damage',
          ],
        },
        {
          type: 'p',
          text: 'Nothing in these terms limits liability for damage caused intentionally, for harm to a person, or any liability that the law does not allow to be limited.',
        },
        {
          type: 'p',
          text: 'If you are a consumer, you keep all the rights that the law gives you, including those concerning digital content that does not conform to the agreement.',
        },
        {
          type: 'p',
          text: 'If somebody makes claims against the Provider because you broke these terms, you will help to clear the matter up.',
        },
      ],
    },
    {
      heading: '13. Complaints and disputes',
      blocks: [
        {
          type: 'p',
          text: `If something does not work as it should, write to ${MAKER_EMAIL}. Describe the problem and give the version of the application. The Provider answers within 14 days.`,
        },
        {
          type: 'p',
          text: 'If you are a consumer and we cannot agree, you may use out-of-court dispute resolution, for example through the consumer organisations and authorities of your country, or go to court.',
        },
      ],
    },
    {
      heading: '14. Duration, withdrawal and termination',
      blocks: [
        {
          type: 'p',
          text: 'The agreement is concluded for an indefinite time. You can end it at any time, without giving a reason, by removing the application from your computer.',
        },
        {
          type: 'p',
          text: 'If you are a consumer, you may also withdraw from the agreement within 14 days of concluding it, without giving a reason. A message to the Provider is enough.',
        },
        {
          type: 'p',
          text: 'The Provider may end the agreement with 14 days’ notice, or at once if you seriously break these terms. The files you have made remain yours.',
        },
      ],
    },
    {
      heading: '15. Changes of these terms',
      blocks: [
        {
          type: 'p',
          text: 'The Provider may change these terms for a good reason, such as new functions or a change in the law. The new version is then presented in the application.',
        },
        {
          type: 'p',
          text: 'You can go on using the application after accepting the new version. If you do not accept it, you can end the agreement as described in section 14.',
        },
      ],
    },
    {
      heading: '16. Final provisions',
      blocks: [
        {
          type: 'p',
          text: 'The agreement is governed by the law of the country in which the Provider is established. If you are a consumer, this does not take away the protection that the law of your own country gives you.',
        },
        {
          type: 'p',
          text: 'If a provision turns out to be invalid, the others remain in force.',
        },
        {
          type: 'p',
          text: 'These terms exist in English and in Polish, with the same meaning. If in doubt, the version that you accepted in the application counts.',
        },
      ],
    },
  ],
}
