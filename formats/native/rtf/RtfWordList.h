// The control words of RTF that we write, and those that we read. The one list from which everything else is made; kept
// in alphabetical order.
#pragma once

// clang-format off
#define RTF_WORDS(X) \
  X(aenddoc) X(aendnotes) X(aftncn) X(aftnnalc) X(aftnnar) X(aftnnauc) X(aftnnchi) X(aftnnrlc) X(aftnnruc) \
  X(aftnrestart) X(aftnrstcont) X(aftnsep) X(aftnsepc) X(aftnstart) X(alntblind) X(alt) X(annex) X(annotation) X(ansicpg) \
  X(atnauthor) X(atnicn) X(atnid) X(atnref) X(atntime) X(atrfend) X(atrfstart) X(author) X(autosavedcodec) \
  X(autosavedlinebreaks) X(autosavedorigfmt) X(autosavedoriginal) X(autosavedorigname) X(autosavedorigstamp) \
  X(autosaveduntitled) X(autosavedview) X(b) X(bin) X(bkmkend) X(bkmkstart) X(blue) X(brdrb) X(brdrbtw) X(brdrcf) X(brdrdash) \
  X(brdrdashd) X(brdrdashdd) X(brdrdashdotstr) X(brdrdashsm) X(brdrdb) X(brdrdot) X(brdremboss) X(brdrengrave) \
  X(brdrhair) X(brdrinset) X(brdrl) X(brdrnone) X(brdroutset) X(brdrr) X(brdrs) X(brdrt) X(brdrth) X(brdrthtnlg) \
  X(brdrthtnmg) X(brdrthtnsg) X(brdrtnthlg) X(brdrtnthmg) X(brdrtnthsg) X(brdrtnthtnlg) X(brdrtnthtnmg) \
  X(brdrtnthtnsg) X(brdrtriple) X(brdrw) X(brdrwavy) X(brdrwavydb) X(brsp) X(bullet) X(buptim) X(bxe) X(caps) \
  X(category) X(cbpat) X(cell) X(cellx) X(cf) X(cfpat) X(charscalex) X(chcbpat) X(chcfpat) X(chftn) X(chftnsep) \
  X(chftnsepc) X(chshdng) X(clbrdrb) X(clbrdrl) X(clbrdrr) X(clbrdrt) X(clcbpat) X(clcfpat) X(clippybank) X(clpadb) \
  X(clpadfb) X(clpadfl) X(clpadfr) X(clpadft) X(clpadl) X(clpadr) X(clpadt) X(clrltvwdth) X(clshdng) X(clvertalb) \
  X(clvertalc) X(clvertalt) X(clvmgf) X(clvmrg) X(collapsedh) X(colno) X(colortbl) X(cols) X(colsr) X(colsx) \
  X(column) X(colw) X(comment) X(company) X(contextualspace) X(copiedbehind) X(copiedbelow) X(copiedbookmark) \
  X(copiedclosing) X(copiedcolumns) X(copiedfrom) X(copiedground) X(copiedlist) X(copiedlower) X(copiednormal) X(copiednumber) \
  X(copiedopening) X(copiedordinary) X(copiedover) X(copiedpiece) X(copiedrow) X(copiedsection) X(copiedtext) X(copiedunder) X(copiedwidth) \
  X(cpg) X(creatim) X(cs) X(ctrl) X(datafield) X(deflang) \
  X(deflangcoding) X(deftab) X(deleted) X(dn) X(do) X(doccomm) X(docvar) X(dptxbxtext) X(dropcapli) X(dropcapt) X(ds) \
  X(dskcharnr) X(dskparnr) X(dxfrtext) X(dy) X(embo) X(emdash) X(emfblip) X(endash) X(endnhere) X(expnd) X(expndtw) \
  X(f) X(facingp) X(falt) X(fcharset) X(fdecor) X(fet) X(fi) X(field) X(file) X(filetbl) X(fldfullinst) X(fldinst) X(fldlock) X(fldrslt) X(fldtext) \
  X(fmodern) X(fn) X(fnetwork) X(fnil) X(fontemb) X(fontfile) X(fonttbl) X(footer) X(footerf) X(footerl) X(footerr) \
  X(footery) X(footnote) X(formerrules) X(fprq) X(froman) X(fs) X(fscript) X(fswiss) X(ftnalt) X(ftnbj) X(ftncn) X(ftnnalc) \
  X(ftnnar) X(ftnnauc) X(ftnnchi) X(ftnnrlc) X(ftnnruc) X(ftnrestart) X(ftnrstcont) X(ftnrstpg) X(ftnsep) X(ftnsepc) \
  X(ftnstart) X(ftntj) X(generator) X(green) X(header) X(headerf) X(headerl) X(headerr) X(headery) X(highlight) \
  X(hostheader) X(hr) X(htmautsp) X(hyphauto) X(hyphcaps) X(hyphconsec) X(hyphhotz) X(hyphpar) X(i) X(ilvl) X(impr) X(info) \
  X(intbl) X(ixe) X(jclisttab) X(jpegblip) X(jpegdata) X(keep) X(keepn) X(keepnoff) X(keepoff) X(kerning) X(keycode) \
  X(keywords) X(landscape) X(lang) X(ldblquote) X(levelfollow) X(leveljc) X(levellegal) X(levelnfc) \
  X(levelnorestart) X(levelnumbers) X(levelpicture) X(levelrestartafter) X(levelstartat) X(leveltext) X(lfolevel) X(li) X(line) \
  X(linebetcol) X(linecont) X(linemod) X(lineppage) X(linerestart) X(linestarts) X(linex) X(list) X(listhybrid) \
  X(listid) X(listlevel) X(listoverride) X(listoverridecount) X(listoverridestartat) X(listoverridetable) \
  X(listpicture) X(listsimple) X(listtable) X(listtext) X(lndscpsxn) X(lquote) X(ls) X(mac) X(manager) X(margb) \
  X(margbsxn) X(margl) X(marglsxn) X(margmirror) X(margr) X(margrsxn) X(margt) X(margtsxn) X(min) X(mo) X(nextfile) \
  X(nofchars) X(nofcharsws) X(nofpages) X(nofwords) X(noline) X(nonshppict) X(nosupersub) X(nowidctlpar) X(objalias) \
  X(objclass) X(objdata) X(object) X(objname) X(objsect) X(objtime) X(operator) X(outl) X(outlinelevel) X(page) \
  X(pagebb) X(pagebboff) X(paperh) X(paperw) X(par) X(pard) X(pghsxn) X(pgncont) X(pgndec) X(pgnid) X(pgnlcltr) X(pgnlcrm) \
  X(pgnrestart) X(pgnstarts) X(pgnucltr) X(pgnucrm) X(pgwsxn) X(piccropb) X(piccropl) X(piccropr) X(piccropt) X(pich) X(pichgoal) X(picprop) X(picscalex) \
  X(picscaley) X(pict) X(picw) X(picwgoal) X(plain) X(pn) X(pnf) X(pngblip) X(pnhang) X(pnindent) X(pnlvl) \
  X(pnlvlblt) X(pnprev) X(pnseclvl) X(pnstart) X(pntext) X(pntxta) X(pntxtb) X(printim) X(private1) X(qc) X(qj) \
  X(ql) X(qr) X(rdblquote) X(red) X(result) X(revised) X(revtbl) X(revtim) X(ri) X(row) X(rquote) X(rxe) X(s) X(sa) X(saauto) \
  X(saftnnalc) X(saftnnar) X(saftnnauc) X(saftnnchi) X(saftnnrlc) X(saftnnruc) X(saftnrestart) X(saftnrstcont) \
  X(saftnstart) X(sb) X(sbasedon) X(sbauto) X(sbkcol) X(sbkeven) X(sbknone) X(sbkodd) X(sbkpage) X(scaps) X(sec) \
  X(sect) X(sectd) X(sectfullsaved) X(sftnbj) X(sftnnalc) X(sftnnar) X(sftnnauc) X(sftnnchi) X(sftnnrlc) X(sftnnruc) \
  X(sftnrestart) X(sftnrstcont) X(sftnrstpg) X(sftnstart) X(sftntj) X(shad) X(shading) X(shift) X(shp) X(shpbottom) \
  X(shpbottompg) X(shpbxcolumn) X(shpbxignore) X(shpbxmargin) X(shpbxpage) X(shpbyignore) X(shpbymargin) X(shpbypage) \
  X(shpbypara) X(shpfblwtxt) X(shpfhdr) X(shpgrp) X(shpinst) X(shpleft) X(shpleftpg) X(shppict) X(shpplace) X(shpright) X(shprightpg) X(shprslt) \
  X(shpsel) X(shptop) X(shptoppg) X(shptxt) X(shpwr) X(shpwrk) X(shpz) X(sl) X(slmult) X(sn) X(snext) X(sp) \
  X(stloverrides) X(strike) X(striked) X(stylesheet) X(sub) X(subject) X(super) X(sv) X(tab) X(tb) X(tblseltype) \
  X(tc) X(template) X(title) X(titlepg) X(tldot) X(tlhyph) X(tlmdot) X(tlth) X(tlul) X(tqc) X(tqdec) X(tqr) X(trbrdrb) X(trbrdrh) \
  X(trbrdrl) X(trbrdrr) X(trbrdrt) X(trbrdrv) X(trcbpat) X(trcfpat) X(trftswidth) X(trgaph) X(trhdr) X(trkeep) \
  X(trleft) X(trowd) X(trpaddb) X(trpaddfb) X(trpaddfl) X(trpaddfr) X(trpaddft) X(trpaddl) X(trpaddr) X(trpaddt) \
  X(trqc) X(trql) X(trqr) X(trrh) X(trshdng) X(trwwidth) X(tx) X(txe) X(u) X(uc) X(ud) X(ul) X(ulc) X(uld) X(uldash) \
  X(uldashd) X(uldashdd) X(uldb) X(ulhwave) X(ulldash) X(ulnone) X(ulth) X(ulthd) X(ulthdash) X(ulthdashd) \
  X(ulthdashdd) X(ulthldash) X(ululdbwave) X(ulw) X(ulwave) X(up) X(upr) X(useltbaln) X(version) X(viewscale) \
  X(viewzk) X(widctlpar) X(widowctrl) X(wmetafile) X(wrttarg) X(wrttargrelto) X(wrttargtype) X(xe) X(yr) X(yxe) \
  X(zoomtofitpage)

// Words of other programs that we understand, but have no use for ourselves.
#define RTF_FOREIGN_WORDS(X) \
  X(absw) X(adeff) X(box) X(chdate) X(chpgn) X(chtime) X(clmgf) X(clmrg) X(deff) X(dibitmap) X(emspace) X(enspace) X(ffdefres) X(ffl) X(ffres) X(fftype) X(formfield) X(gutter) X(guttersxn) X(itap) \
  X(ltrmark) X(mvf) X(nestcell) X(nestrow) X(nonesttables) X(pc) X(pca) X(pindtabqc) X(pindtabql) X(pindtabqr) X(pmartabqc) X(pmartabql) X(pmartabqr) X(pncard) X(pndec) X(pnlcltr) X(pnlcrm) X(pnord) X(pnordt) \
  X(pnucltr) X(pnucrm) X(posxc) X(posxo) X(posxr) X(qd) X(qk) X(qmspace) X(qt) X(rtlmark) X(sectnum) X(slink) X(tcf) X(tcl) X(wbitmap) \
  X(wbmbitspixel) X(wbmplanes) X(wbmwidthbytes) X(zwbo) X(zwj) X(zwnbo) X(zwnj)
// clang-format on
