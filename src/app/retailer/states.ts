import { inject } from '@angular/core';
import { Ng2StateDeclaration } from '@uirouter/angular';
import { User } from '../account/user';
import { Api } from '../frame/api/api';
import { Retailer } from '../frame/config/retailer';
import type { Settings } from '../frame/config/settings';
import { PAGE_ACCESS } from '../frame/routing/page-access';
import { screen } from '../frame/routing/screen';

const { ALLOW } = PAGE_ACCESS;

const textScreen = (name: string, url: string, title: string, setting: keyof Settings, heading = title) => {
  const page = { title: heading, setting };
  return screen({
    name,
    url,
    data: { stateAccess: ALLOW, bodyClass: 'info-text', metaTags: { title }, text: page },
    resolve: { page: () => page },
    load: () => import('./bind-html/bind-html').then(m => m.BindHtml),
  });
};

export const states: Ng2StateDeclaration[] = [
  screen({
    name: 'app.retailer',
    url: '/retailer',
    data: { stateAccess: ALLOW, bodyClass: 'about', metaTags: { title: 'Retailer details' } },
    redirectTo: 'app.retailer.information',
  }),
  screen({
    name: 'app.retailer.information',
    url: '/information',
    data: { stateAccess: ALLOW, bodyClass: 'about-branches', metaTags: { title: 'Branches' } },
    load: () => import('./information/information').then(m => m.InformationCtrl),
  }),
  screen({
    name: 'app.retailer.information.branch',
    url: '/:id',
    data: { stateAccess: ALLOW, bodyClass: 'branch', metaTags: { title: 'Branch' } },
    resolve: {
      branch: async ({ id }) => (await inject(User).getRetailerData()).branches.find(each => each.id === Number(id)),
    },
    load: () => import('./branch/branch').then(m => m.BranchCtrl),
  }),
  textScreen('app.retailer.contact-details', '/contact-details', 'Contact details', 'contactUsText'),
  screen({
    name: 'app.retailer.contactUs',
    url: '/contact-us',
    data: { stateAccess: ALLOW, bodyClass: 'contact-us', metaTags: { title: 'Contact us' } },
    load: () => import('./contact-us/contact-us').then(m => m.ContactUsCtrl),
  }),
  textScreen('app.about', '/about', 'About us', 'aboutUsText'),
  textScreen('app.policies', '/policies', 'Privacy policy', 'privacyText'),
  textScreen('app.terms-and-conditions', '/terms-and-conditions', 'Terms & conditions', 'agreementText'),
  textScreen(
    'app.loyaltyTerms',
    '/loyalty-terms',
    'loyalty terms',
    'loyaltyPrivacyText',
    'Loyalty club terms & conditions',
  ),
  screen({
    name: 'app.accessibilityStatement',
    url: '/accessibility-statement',
    data: { metaTags: { title: 'Accessibility statement' } },
    load: () => import('./accessibility-statement/accessibility-statement').then(m => m.AccessibilityStatementCtrl),
  }),
  screen({
    name: 'app.webPage',
    url: '/web-pages/{id:int}',
    data: {
      metaTags: {
        title: async ({ id }) => {
          const { publishedWebPages } = await inject(Retailer).getRetailerSettings();
          return publishedWebPages?.find(page => page.id === id)?.name;
        },
      },
    },
    resolve: {
      webPage: ({ id }) => inject(Api).request({ url: `/v2/retailers/:rid/web-pages/${id}` }, { fireAndForgot: true }),
    },
    failsTo: 'app.home',
    load: () => import('./web-page/web-page').then(m => m.WebPageCtrl),
  }),
];
