/*
 * Parses text into trees of nodes, changes them and compares the exact text written back. Values
 * are written with a blank on each side and read without them, and names are found regardless of
 * case, which many expectations here rely on. Parsing into a document replaces its content, so
 * several tests reuse one object for successive steps. Later tests join two trees by patching,
 * merging or moving, and rewrite a given text so that its comments and layout survive.
 */
#include "CoreButl.h"
#include "CoreXml2.h"
#include "TemporaryFolder.h"
#include "XmlWriter.h"

#include <gtest/gtest.h>

TEST(Xml, readsWhatItWritesAndWhatWasWrittenWithoutEscapes)
{
    CoreXml_ document;
    document.bldrt("PROGRAM");
    // The value contains "&amp;" as plain text, so its ampersand is escaped once more and becomes
    // "&amp;amp;". Otherwise it would come back as a single "&".
    document.pappr({"PROGRAM", "NAME"}, "A<B> & C &amp;", false);
    document.pappr({"PROGRAM", "MIX"}, 0.25, false);
    const CoreAnsx text = document.settc();
    EXPECT_EQ(text, "<PROGRAM><NAME> A&lt;B&gt; &amp; C &amp;amp; </NAME><MIX> 0.25 </MIX></PROGRAM>");

    CoreXml_ again;
    EXPECT_EQ(again.getfc(text)->getcd("program")->getls("name"), "A<B> & C &amp;");
    EXPECT_EQ(again.settc(), text);
    EXPECT_EQ(again.getfc("\xff\xfe<\0A\0>\0x\0<\0/\0A\0>\0")->getcn().size(),
              0u);    // without a length, the text ends at its first zero
    // The same bytes with their length are read as UTF-16: 2 for the byte order mark and 2 for
    // each of the eight characters make 18.
    EXPECT_EQ(again.getfc(CoreAnsx("\xff\xfe<\0A\0>\0x\0<\0/\0A\0>\0", 18))->getls("A"), "x");
}

TEST(Xml, readsCommentsEntitiesAndEncodings)
{
    // The literals are split before the e because a hex escape would take it as a further digit.
    const std::string utf8 = "Gr\xc3\xb6\xc3\x9f"
                             "e \xd0\x96";
    const std::string inside = "Gr\xf6\xdf"
                               "e \xd0\x96";    // characters that Latin-1 lacks keep their bytes
    struct Case {
        std::string text, value;
    };
    // Comments vanish even if they contain tags, and the text around them is joined, so "1" and
    // "2" give "12". CDATA is taken literally, so its "&amp;" stays. References become Latin-1
    // bytes where possible, as 228 becomes E4, and UTF-8 otherwise, as 1046 becomes D0 96;
    // malformed ones remain as text. UTF-8 bytes are converted only if a byte order mark or a
    // declaration announces them, and else are kept as they are.
    for (const Case& c : {Case{"<A>0.5<!-- <B>half</B> --></A>", "0.5"},
                          {"<A><!-- a -->1<?b?><!-- c -->2</A >", "12"},
                          {"<A>x <![CDATA[<R&amp;B>]]></A>", "x <R&amp;B>"},
                          {"<A>&#228;&#xE4;&quot;&apos;&lt; &#1046;</A>", "\xe4\xe4\"'< \xd0\x96"},
                          {"<A>R&B &x; &#; &#0; &#x; &#12x; &#99999999999;</A>",
                           "R&B &x; &#; &#0; &#x; &#12x; &#99999999999;"},
                          {"<A>" + utf8 + "</A>", utf8},
                          {"\xef\xbb\xbf<?xml version=\"1.0\"?>\r\n<A>" + utf8 + "</A>", inside},
                          {"<?xml version='1.0' encoding='UTF-8'?><A b=\"c d\">" + utf8 + "</A>", inside}}) {
        CoreXml_ document;
        EXPECT_EQ(document.getfc(c.text)->getls("A"), c.value) << c.text;
        // The value must also survive being written and parsed again, which fails if a special
        // character isn't escaped.
        const CoreAnsx written = document.settc();
        EXPECT_EQ(document.getfc(written)->getls("A"), c.value) << c.text;
    }
    CoreXml_ document;
    // Names that standard XML forbids are accepted: they may begin with a digit or contain blanks.
    // Blanks around a name don't belong to it.
    const CoreNode* root = document.getfc("<60S>1</60S>< sat >2</ sat ><Lead Vox.xml><B/></Lead Vox.xml>");
    EXPECT_EQ(root->getls("60S"), "1");
    EXPECT_EQ(root->getls("SAT"), "2");
    EXPECT_NE(root->getcd("lead vox.XML"), nullptr);
}

TEST(Xml, indentsEachLevelByTwoSpaces)
{
    TemporaryFolder folder;
    CoreXml_ document;
    document.getfc("<A><B>1</B><C></C></A><D>2</D>");
    // The two elements at the top level are each followed by an empty line. An element without
    // content keeps both tags on one line.
    EXPECT_EQ(document.settc(true, true), "<A>\n  <B> 1 </B>\n  <C></C>\n</A>\n\n<D> 2 </D>\n\n");
    ASSERT_TRUE(document.settf(folder / "a.xml", true));
    // The temporary document lives until the end of the statement, so its nodes may be used within
    // it but not kept.
    EXPECT_EQ(CoreXml_().getff(folder / "A.XML")->getcd("A")->getls("B"), "1");
    // A file that can't be read gives null, and one that can't be written gives false; neither
    // throws.
    EXPECT_EQ(CoreXml_().getff(folder / "missing.xml"), nullptr);
    EXPECT_FALSE(document.settf(folder / "missing/a.xml"));
}

TEST(Xml, zeroMeansNoValueUnlessBlanksSurroundIt)
{
    CoreXml_ document;
    // The reference points into the document, so it is valid only until the document is parsed
    // again. A bare 0 counts as no value, while " 0 " is one, and the writer adds those blanks
    // itself.
    const CoreNode& root =
        *document.getfc("<A>0</A><B> 0 </B><C></C><D>0.0</D><E>6,5</E><F>1E3</F><B2>x</B2><A>7</A><A>0</A>");
    struct Case {
        const char* name;
        bool present;
        const char* text;
        int number;
    };
    // B is the odd case: it is present and its number is 0 rather than the default 9, yet its text
    // is still the default. C exists as an element but counts as absent because it is empty.
    for (const Case& c : {Case{"A", false, "-", 9},
                          {"B", true, "-", 0},
                          {"C", false, "-", 9},
                          {"D", true, "0.0", 0},
                          {"E", true, "6,5", 6},
                          {"F", true, "1E3", 1000},
                          {"missing", false, "-", 9}}) {
        EXPECT_EQ(root.exslc(c.name), c.present) << c.name;
        EXPECT_EQ(CoreNode::gtnls(&root, c.name, "-"), c.text) << c.name;
        EXPECT_EQ(CoreNode::gtnli(&root, c.name, 9), c.number) << c.name;
    }
    // getli stops at the E and gives 1, where gtnli above gives 1000 for the same text. getld
    // takes the comma as a decimal point.
    EXPECT_EQ(root.getli("F"), 1);
    EXPECT_EQ(root.getld("E"), 6.5);
    EXPECT_EQ(root.getcc("A"), 3);
    // Equal names are counted from zero, so index 1 is the second A.
    EXPECT_EQ(root.getls("A", 1), "7");
    EXPECT_EQ(CoreNode::gtnl_<short>(nullptr, "A", 3), 3);
}

TEST(Xml, malformedTextThrowsAndKeepsTheDocument)
{
    CoreXml_ document;
    document.bldrt("KEPT");
    // A hundred thousand open elements would exhaust the stack of a parser that calls itself for
    // each level.
    std::string deep;
    for (int i = 0; i < 100000; ++i)
        deep += "<A>";
    // Four million elements in a row are well formed, so this text can only be refused for its
    // size.
    std::string many;
    for (int i = 0; i < 4'000'000; ++i)
        many += "<B/>";
    for (const std::string& text : {std::string("<A><B></A>"), std::string("<A>"), std::string("<A></A></A>"),
                                    std::string("no document"), std::string("<A"), deep + "x",
                                    std::string("<A>1 < 2</A>"), "<A>" + many + "</A>"})
        EXPECT_THROW(document.getfc(text), CoreAnsx) << text.substr(0, 20);
    // Eight failed attempts came before, and the tree must be the one from before them.
    EXPECT_NE(document.getrt()->getcd("KEPT"), nullptr);
    // Two special texts don't throw: an empty one gives a root without children, and "0" gives no
    // root at all, which is written as "0" again.
    EXPECT_EQ(document.getfc("")->getcn().size(), 0u);
    EXPECT_EQ(document.getfc("0"), nullptr);
    EXPECT_EQ(document.settc(), "0");
}

TEST(Xml, damagedBytesCauseErrorsButNoCrash)
{
    TemporaryFolder folder;
    for (const auto type : {CoreXmlm::plain, CoreXmlm::keyed}) {
        const auto document = CoreXmlm::make(type);
        document->getfc("<?xml version='1.0'?><!-- a --><A><B x='1'>1 &amp; 2</B><C/></A>");
        // Each type writes its own form of the text, and the damage below is done to that form.
        const std::string sound = document->settc().str();
        const auto again = CoreXmlm::make(type);
        // The undamaged text must be readable, or the loop below would prove nothing.
        EXPECT_EQ(again->getfc(sound)->getcd("A")->getls("B"), "1 & 2");
        ASSERT_TRUE(document->settf(folder / "a.xml"));
        EXPECT_EQ(again->getff(folder / "a.xml")->getcd("A")->getls("B"), "1 & 2");
        // Each byte is replaced by each of seven values that matter to a parser, such as brackets,
        // zero and a byte outside ASCII.
        for (size_t place = 0; place < sound.size(); ++place)
            for (const char change : {'\0', '<', '>', '/', '&', '@', '\xff'}) {
                std::string damaged = sound;
                damaged[place] = change;
                // Both outcomes are fine: a tree that can be written, or a CoreAnsx that says
                // something. Exceptions of other types end the test as failed. The same object is
                // used throughout, so it must stay usable after a failure.
                try {
                    again->getfc(damaged);
                    again->settc();
                } catch (const CoreAnsx& message) {
                    EXPECT_NE(message, "");
                }
            }
    }
}

TEST(Xml, patchesAndMergesByName)
{
    CoreXml_ document, patch;
    document.getfc("<P><A>1</A><S><X>1</X></S></P>");
    // The source comes first and the target second. A gets the new value, S keeps X and gains Y
    // although the source spreads S over two elements, and N is added.
    CoreXml_::patch(patch.getfc("<P><A>2</A><S></S><S><Y>3</Y></S><N>4</N></P>"), document.getrt());
    EXPECT_EQ(document.settc(), "<P><A> 2 </A><S><X> 1 </X><Y> 3 </Y></S><N> 4 </N></P>");

    document.getfc("<SETUP><A>1</A><B>1</B><B>2</B></SETUP>");
    patch.getfc("<SETUP><B>3</B><B>4</B><C>5</C></SETUP>");
    // Here a repeated name is replaced as a group: the values 1 and 2 of B give way to 3 and 4. A,
    // which the other document lacks, stays.
    document.merge(patch);
    EXPECT_EQ(document.settc(), "<SETUP><A> 1 </A><B> 3 </B><B> 4 </B><C> 5 </C></SETUP>");

    document.getfc("<SETUP><A><SEQUENCE>1</SEQUENCE></A><A><SEQUENCE>2</SEQUENCE></A></SETUP>");
    patch.getfc("<SETUP><NAME>x</NAME><A><SEQUENCE>2</SEQUENCE><V>9</V></A></SETUP>");
    // Elements of equal name are told apart by their SEQUENCE, so V goes into the second A and not
    // the first. NAME isn't taken over.
    CoreXml_::merge(*patch.getrt(), *document.getrt(), "SETUP");
    EXPECT_EQ(document.settc(),
              "<SETUP><A><SEQUENCE> 1 </SEQUENCE></A><A><SEQUENCE> 2 </SEQUENCE><V> 9 </V></A></SETUP>");
}

TEST(Xml, mergesTensOfThousandsOfElements)
{
    // With 50,000 different names, searching the siblings anew for each element would take up to
    // 2.5 billion comparisons.
    std::string text;
    for (int i = 0; i < 50'000; ++i)
        text += "<E" + std::to_string(i) + "><SEQUENCE>" + std::to_string(i) + "</SEQUENCE></E" +
                std::to_string(i) + ">";
    CoreXml_ document, other;
    document.getfc("<SETUP>" + text + "</SETUP>");
    other.getfc("<SETUP>" + text + "</SETUP>");
    CoreXml_::patch(other.getrt(), document.getrt());
    CoreXml_::merge(*other.getrt(), *document.getrt(), "SETUP");
    // Parsing the source again makes this merge independent of what the two calls above left of
    // it.
    other.getfc("<SETUP>" + text + "</SETUP>");
    document.merge(other);
    // The count shows that equal names were joined; appending them would have given more.
    EXPECT_EQ(document.getrt()->getcd()->getcn().size(), 50'000u);
}

TEST(Xml, elementsAreReplacedRemovedAndMovedByPath)
{
    CoreXml_ document, other;
    document.getfc("<A><B>1</B><B>2</B></A>");
    // The last argument replaces what is there, so two elements B become one. The next call also
    // creates X, which is missing on the way to Y.
    document.pappr({"A", "B"}, 3, true);
    document.pappr({"A", "X", "Y"}, "new", true);
    EXPECT_EQ(document.settc(), "<A><B> 3 </B><X><Y> new </Y></X></A>");
    document.pdlte({"A", "X"});
    // Deleting a path that doesn't exist changes nothing.
    document.pdlte({"Z", "X"});
    other.getfc("<K><V>1</V><V>2</V></K>");
    // Only the first V moves; the second stays in the other document.
    document.pmove({"K", "V"}, other, {"A"});
    EXPECT_EQ(document.settc(), "<A><B> 3 </B><V> 1 </V></A>");
    EXPECT_EQ(other.settc(), "<K><V> 2 </V></K>");
}

// A person wrote the text, with comments that explain it. Only elements that differ may change.
TEST(Xml, rewritesOnlyWhatDiffers)
{
    const std::string header = CoreButl::sCxmlheader;
    // The view knows its length, so the zero bytes inside UTF-16 text don't end it. The bytes have
    // the machine's order, which the mark at the start of the text reveals to the reader.
    const auto utf16 = [](std::u16string_view text) {
        return std::string(reinterpret_cast<const char*>(text.data()), 2 * text.size());
    };
    // The tree parsed from `wanted` is applied to `text`, and `rewritten` is the exact result.
    // Elements are matched by name regardless of case, and a different order alone changes
    // nothing, as in the first case. An element that isn't wanted goes, but comments beside or
    // inside it stay. Where equal names repeat, equal values are matched first: from 1, 2, 3 to 2,
    // 4 the 1 is removed, the 2 is untouched and the 3 becomes 4.
    struct Case {
        std::string text, wanted, rewritten;
    };
    // New characters follow the encoding of the text around them, so a wanted F6 is written as C3
    // B6 in UTF-8, as F6 in Latin-1 and as two bytes in UTF-16. What the text contains outweighs
    // its declaration: where iso-8859-1 is declared but a comment holds UTF-8, the new value is
    // UTF-8 too. New elements take over the line ends and the indentation, and an empty text gets
    // a header and the whole tree.
    for (const auto& [text, wanted, rewritten] : {
             Case{"<?xml version='1.0' encoding='UTF-8'?>\n<M>\n  <!-- <A> Gr\xc3\xb6\xc3\x9f"
                  "e -->\n  <A>1</A> <!-- a -->\n  <B>\t2</B>\n</M>\n",
                  "<M><B> 2 </B><A>\xf6</A></M>",
                  "<?xml version='1.0' encoding='UTF-8'?>\n<M>\n  <!-- <A> Gr\xc3\xb6\xc3\x9f"
                  "e -->\n  <A> \xc3\xb6 </A> <!-- a -->\n  <B>\t2</B>\n</M>\n"},
             {"<M>\n  <A>1</A>\n  <B>2</B>\n  <a>3</a>\n  <C/><C/>\n  <!-- end -->\n</M>",
              "<M><D>&lt;</D><C/><E><F>1</F></E><A>4</A></M>",
              "<M>\n  <a> 4 </a>\n  <C/>\n  <!-- end -->\n  <D> &lt; </D>\n  <E>\n    <F> 1 </F>\n  </E>\n"
              "</M>"},
             {"<M>\r\n  <A>1</A> <!-- a -->\r\n  <A>2</A> <!-- b -->\r\n  <B/>\r\n  <C/> <!-- c "
              "-->\r\n</M>\r\n",
              "<M><A>1</A><C/><D>4</D></M>",
              "<M>\r\n  <A>1</A> <!-- a -->\r\n   <!-- b -->\r\n  <C/> <!-- c -->\r\n  <D> 4 "
              "</D>\r\n</M>\r\n"},
             {"<M><A>1</A><!-- a --><A>2</A><!-- b --><A>3</A><!-- c --></M>", "<M><A>2</A><A>4</A></M>",
              "<M><!-- a --><A>2</A><!-- b --><A> 4 </A><!-- c --></M>"},
             {"<M><A><B>1</B></A><C/></M>", "<M><A><B>1</B><B>2</B></A><C/></M>",
              "<M><A><B>1</B>\n    <B> 2 </B></A><C/></M>"},
             {"<M>\n  <S>\n    <!-- s -->\n    <A>1</A>\n  </S>\n</M>", "<M><S><A>1</A><B>2</B></S></M>",
              "<M>\n  <S>\n    <!-- s -->\n    <A>1</A>\n    <B> 2 </B>\n  </S>\n</M>"},
             {"<M>\n  <S>1</S>\n  <T><A>1</A></T>\n</M>", "<M><S><A>1</A></S><T>1</T></M>",
              "<M>\n  <S><A> 1 </A></S>\n  <T> 1 </T>\n</M>"},
             {"<M>\n  <A>1 <!-- a --></A>\n  <S>\n    <!-- s -->\n  </S>\n</M>",
              "<M><A>2</A><S><B>1</B></S></M>",
              "<M>\n  <A> 2 </A> <!-- a -->\n  <S><B> 1 </B></S> <!-- s -->\n</M>"},
             {"<M><A>1<!--> a --></A><A>2</A><!-- b --><B><![CDATA[<!--]]></B><C/></M>",
              "<M><A>3</A><A>2</A><B>4</B><C/></M>",
              "<M><A> 3 </A> <!--> a --><A>2</A><!-- b --><B> 4 </B><C/></M>"},
             {"<M>\n  <A>1 <!-- a --></A>\n  <B/>\n</M>", "<M><B/></M>", "<M>\n   <!-- a -->\n  <B/>\n</M>"},
             {"<M><a unit='dB'>1</a><60S unit='s'/><C D /></M>", "<M><A>2</A><60S>3</60S><C D>4</C D></M>",
              "<M><a unit='dB'> 2 </a><60S unit='s'> 3 </60S><C D> 4 </C D></M>"},
             {"\xef\xbb\xbf<M><A>1</A></M>", "<M><A>\xf6</A></M>", "\xef\xbb\xbf<M><A> \xc3\xb6 </A></M>"},
             {"<M><A>\xc3\xb6</A><B/></M>", "<M><A>\xf6</A><B>\xe4</B></M>",
              "<M><A>\xc3\xb6</A><B> \xc3\xa4 </B></M>"},
             {"<M><A>\xf6</A><B/></M>", "<M><A>\xf6</A><B>\xe4</B></M>", "<M><A>\xf6</A><B> \xe4 </B></M>"},
             {"<?xml encoding='iso-8859-1'?><M><!-- \xc3\xb6 --><A/></M>", "<M><A>\xe4</A></M>",
              "<?xml encoding='iso-8859-1'?><M><!-- \xc3\xb6 --><A> \xc3\xa4 </A></M>"},
             {"<?xml version='1.0'?><M><A>1</A></M>", "<M><A>\xf6</A></M>",
              "<?xml version='1.0'?><M><A> \xc3\xb6 </A></M>"},
             {"<?xml encoding='iso-8859-1'?><M><A/></M>", "<M><A>\xf6</A></M>",
              "<?xml encoding='iso-8859-1'?><M><A> \xf6 </A></M>"},
             {utf16(u"\ufeff<?xml encoding='UTF-16'?><M><!-- \u20ac \U0001f3b8 --><A>\u20ac</A><B/></M>"),
              "<M><A>\xe2\x82\xac</A><B>\xf6</B></M>",
              utf16(u"\ufeff<?xml encoding='UTF-16'?><M><!-- \u20ac \U0001f3b8 --><A>\u20ac</A>"
                    u"<B> \u00f6 </B></M>")},
             {"", "<M><A>1</A></M>", header + "<M>\n  <A> 1 </A>\n</M>\n"},
         }) {
        CoreXml_ document;
        document.getfc(wanted);
        EXPECT_EQ(rewriteXml(text, *document.getrt()), rewritten);
        // A second pass must find no difference, which also shows that the result reads as the
        // wanted tree.
        EXPECT_EQ(rewriteXml(rewritten, *document.getrt()), rewritten);
    }
}
